#pragma once

#include "IVImage.h"

#include <functional>

class QWidget;

// What menus, keys and drops do with files. Failures are shown on the window.
namespace fileCommands {

using Paths = std::vector<std::filesystem::path>;
Paths pathsOf(const ImageList &images);

// To the clipboard, for this program and others.
void copy(const Paths &files);
void cut(const Paths &files);
bool canPaste();
void paste(const std::filesystem::path &folder);

// In the background. Names that are taken are asked about. Undo moves files back, and copies to the trash.
// It tells when those that came from one folder are there again.
void copyInto(const Paths &files, const std::filesystem::path &folder);
void moveInto(const Paths &files, const std::filesystem::path &folder,
    const std::function<void()> &ended = {}, const std::function<void()> &undone = {});

// False when that failed. A "/" becomes ":", and a picture keeps its ending unless it gets another one.
bool rename(const std::filesystem::path &file, const QString &name, QWidget *window);
// Answers its path; empty when that failed.
std::filesystem::path createUntitledFolder(const std::filesystem::path &folder, QWidget *window);

// Asks the user first, unless they don't want to be asked any more; a command may insist. What has no trash
// can be deleted. False when the user changes their mind before anything has happened. Undo brings back what
// is in the trash.
bool moveToTrash(const Paths &files, QWidget *window, bool insistsOnQuestion = false);

} // namespace fileCommands
