#pragma once

#include <filesystem>
#include <vector>

#include <Qt>

class QDrag;
class QDropEvent;

// Lets the user drag files that may be copied or moved, with all that the desktops need for that.
void dragFiles(QDrag &drag);

// What becomes of files that are dropped on a folder: they move within their volume, as in a file manager,
// unless their owner or the user wants a copy, and stay where they are already. Asks no disk, so that the
// pointer can show it.
Qt::DropAction dropAction(const QDropEvent &event, const std::vector<std::filesystem::path> &files,
    const std::filesystem::path &folder);
