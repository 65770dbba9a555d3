#pragma once

#include "FileGroup.h"
#include "FileMark.h"
#include "KXFSRef.h"

class FileTransfer;

// A file or folder that was copied, moved or renamed, for Undo: that very one, or what this program has saved
// over it since, wherever it is by then, and with its own companions. Others may stand in its place, and
// beside it.
class MovedItem {
public:
    // It stands there now, and had these companions before.
    MovedItem(const FileGroup &before, const std::filesystem::path &now);

    // To be told by whoever has saved a new version over a file.
    static void savedOver(const FileMark &old, const std::filesystem::path &version);

    const KXFSRef &file() const { return m_file; }
    // What goes back. Throws std::filesystem::filesystem_error when it isn't there any more.
    FileGroup group(FileTransfer &transfer) const;

private:
    bool isAt(const std::filesystem::path &path) const;

    KXFSRef m_file;
    FileMark m_mark;
    FileGroup m_before;
};
