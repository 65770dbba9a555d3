#pragma once

#include <filesystem>
#include <vector>

#include <QUndoCommand>

// A step of undo that works with files. It isn't begun, and so not used up, while their disk is out.
class FileStep : public QUndoCommand {
public:
    using Paths = std::vector<std::filesystem::path>;

    using QUndoCommand::QUndoCommand;

    // Where undo() needs them now. Asks no disk.
    virtual Paths files() const = 0;
    // Asks the user where something speaks against it. The step may be gone by the answer.
    virtual bool mayUndo() const;
};
