#pragma once

#include "IVEditingObject.h"
#include "KXFSRef.h"
#include "Picture.h"

#include <filesystem>
#include <memory>
#include <stop_token>

#include <QDateTime>
#include <QList>
#include <QString>
#include <QVariant>

// One entry of a folder that may be a picture. Making one reads nothing of the file's content. Lists, windows
// and workers share it; it is safe to use from any thread.
class IVImage : public std::enable_shared_from_this<IVImage> {
public:
    enum class Kind { Picture, Movie, PDF, Other };
    enum class State { Unloaded, Loading, Loaded, Failed };

    // None when there is no such file.
    static std::shared_ptr<IVImage> imageWithPath(const std::filesystem::path &path);

    const KXFSRef &fsRef() const;
    std::filesystem::path path() const;
    QString name() const;
    Kind kind() const;
    // The same entry: two names of one file are two entries.
    bool isEqualToLinkedImage(const IVImage &other) const;

    // Edits, with a member function for each thing that commands change or views ask for often.
    IVEditingObject &editingObject() const;

    // The picture, if anybody holds it; it may still be loading.
    std::shared_ptr<Picture> picture() const;
    State state() const;
    // Decodes the file on the calling thread, reduced when a box (device pixels) is given. None when that
    // fails or is stopped. Windows ask the ImageManager instead.
    std::shared_ptr<Picture> load(std::optional<QSize> box, std::stop_token stop);

    // As displayed: straightened, cropped and upright, in image pixels. Empty while unknown.
    QSize size() const;
    int numberOfFrames() const;

    // How a frame looks with the edits of now.
    RenderImage renderImage(
        const Picture &picture, int frame, double scale, FilterKind kind = FilterKind::Full) const;

    // A fact by its key: one of the property names, or a dotted metadata key ("Exif.Exif.FNumber"). Edited
    // values first.
    QVariant propertyForName(const QString &key) const;
    QDateTime fileDate() const;
    QDateTime exifDate() const;
};

using ImageList = QList<std::shared_ptr<IVImage>>;
