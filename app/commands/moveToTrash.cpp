#include "fileCommands.h"

#include <algorithm>

#include <QLocale>
#include <QUndoCommand>

#include "IVUndoManager.h"
#include "Setting.h"
#include "alert.h"
#include "disksAnswer.h"
#include "freeNames.h"
#include "restoreFromTrash.h"
#include "text.h"
#include "waitInBackground.h"

namespace fs = std::filesystem;
using fileCommands::Paths;

namespace {

using TrashedItem = FileTransfer::Trashed;

QString nameOf(const fs::path &path)
{
    return QString::fromStdString(path.filename());
}

class TrashStep : public QUndoCommand {
public:
    explicit TrashStep(std::vector<TrashedItem> items)
        : QUndoCommand(::text("Move To Trash"))
        , m_items(std::move(items))
    {
    }

    void undo() override
    {
        restoreFromTrash(m_items);
        setObsolete(true); // by the time of a redo, other files may have the names
    }

private:
    const std::vector<TrashedItem> m_items;
};

bool mayMoveToTrash(const Paths &files, QWidget *window)
{
    Setting<bool> isSuppressed{"MoveToTrashAlertSuppress"};
    if (isSuppressed())
        return true;
    const bool isOne = files.size() == 1;
    const auto [button, isChecked] = runAlert(window,
        {.message = isOne ? text("Do you want to move “%1” to the Trash?", {nameOf(files.front())})
                          : text("Do you want to move %1 items to the Trash?",
                              {QLocale().toString(qulonglong(files.size()))}),
            .information = isOne ? text("You can bring it back with Undo, or from the Trash.")
                                 : text("You can bring them back with Undo, or from the Trash."),
            .buttons = {text("Proceed"), text("Cancel")},
            .checkBox = text("Don't ask again")});
    if (button == 0 && isChecked)
        isSuppressed.set(true);
    return button == 0;
}

bool hasLeft(const fs::path &file)
{
    return Trash::contains(file) || !isTaken(file);
}

// Answers what the trash refused.
Paths trash(const Paths &files)
{
    struct Outcome {
        std::vector<TrashedItem> trashed;
        Paths refused;
    };
    const auto outcome = std::make_shared<Outcome>();
    const auto work = [=] {
        FileTransfer transfer;
        for (const fs::path &file : files) {
            try {
                if (!hasLeft(file))
                    outcome->trashed.push_back(transfer.trash(file));
            } catch (const fs::filesystem_error &) {
                outcome->refused.push_back(file);
            }
        }
    };
    const auto addUndo = [=] {
        if (!outcome->trashed.empty())
            IVUndoManager::sharedUndoManager().push(std::make_unique<TrashStep>(std::move(outcome->trashed)));
    };
    return waitInBackground(files, work, addUndo) ? outcome->refused : Paths();
}

bool mayDelete(const Paths &files, QWidget *window)
{
    const bool isOne = files.size() == 1;
    const Alert alert{.message = isOne
            ? text("“%1” can't be moved to the Trash. Do you want to delete it?", {nameOf(files.front())})
            : text("Some files can't be moved to the Trash. Do you want to delete them?"),
        .information = isOne ? text("It will be gone for good.")
                             : text("%1 files will be gone for good.", {QString::number(files.size())}),
        .buttons = {text("Cancel"), text("Delete")},
        .escapeButton = 0};
    return runAlert(window, alert).button == 1;
}

void deleteForGood(const Paths &files)
{
    std::vector<TransferStep> steps;
    for (const fs::path &file : files)
        steps.push_back({nameOf(file), file, [file](FileTransfer &transfer) { transfer.remove(file); }});
    transferInBackground(text("Some files can't be deleted."), steps);
}

} // namespace

bool fileCommands::moveToTrash(const Paths &files, QWidget *window)
{
    if (std::ranges::all_of(files, Trash::contains) || !mayMoveToTrash(files, window)
        || !disksAnswer(files, window))
        return false;
    const Paths refused = trash(files);
    if (!refused.empty() && mayDelete(refused, window))
        deleteForGood(refused);
    return true;
}
