#pragma once

#include "IVImage.h"
#include "KXFinderLabel.h"

// What menus, toolbars and keys change about images. Each call is one step that can be undone; for many
// unread images it follows when workers have read them.
namespace imageEdits {

// Edits come from the files. A menu doesn't wait for those of a whole large folder.
bool areReadAtOnce(const ImageList &images);

void rotateLeft(const ImageList &images);
void rotateRight(const ImageList &images);
void flipVertical(const ImageList &images);
void flipHorizontal(const ImageList &images);

// As the file has the frame, or all of them. Neither a rectangle nor an angle: what holds for all frames, or
// the whole picture again.
void setCrop(const ImageList &images, std::optional<QRect> crop, double angle, int frame = Edits::AllFrames);

void discardEditingChanges(const ImageList &images);
void discardIPTCMetadata(const ImageList &images);

void setRating(const ImageList &images, int rating);
void changeRating(const ImageList &images, int stars); // so many more, or fewer

// Flags all images, unless one is flagged: then all lose their flag.
void switchFlag(const ImageList &images);
bool isAnyFlagged(const ImageList &images);

// Adds and removes what the second list has more or less than the first. Other keywords stay.
void changeKeywords(const ImageList &images, const QStringList &before, const QStringList &after);
void addKeyword(const ImageList &images, const QString &keyword);
void removeKeyword(const ImageList &images, const QString &keyword); // however it is written

// Toggling labels all images, unless all have the label: then all lose it.
void changeFinderLabel(const ImageList &images, int label, KXFinderLabel::Operation operation);
QList<KXColorTag> commonLabels(const ImageList &images); // none of a whole large folder

} // namespace imageEdits
