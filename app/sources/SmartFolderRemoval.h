#pragma once

#include "SmartFolderList.h"

#include <QUndoCommand>

// "Move to Trash" for smart folders and groups: a step of undo, whose redo() is the removal. Only definitions
// go, no files.
class SmartFolderRemoval : public QUndoCommand {
public:
    explicit SmartFolderRemoval(const IVDirectory::DirectoryList &rows);

    void undo() override;
    void redo() override;

private:
    struct Removed {
        std::filesystem::path list;
        qsizetype index;
        SmartFolderList::Entry entry; // windows may still show it
    };

    const IVDirectory::Paths m_rows;
    std::vector<Removed> m_removed;
};
