#include "newFolders.h"

#include "BrowserWindowController.h"
#include "FileStep.h"
#include "IVUndoManager.h"
#include "disksAnswer.h"
#include "fileCommands.h"
#include "text.h"

#include <unistd.h>

#include <QApplication>

namespace fs = std::filesystem;

namespace {

class NewFolderStep : public FileStep {
public:
    explicit NewFolderStep(const fs::path &folder)
        : FileStep(::text("New Folder"))
        , m_folder(KXFSRef::fsRefForPath(folder))
    {
    }

    Paths files() const override { return {m_folder.path()}; }
    void undo() override
    {
        removeNewFolder(m_folder);
        setObsolete(true); // by the time of a redo, other files may have the name
    }

private:
    const KXFSRef m_folder;
};

} // namespace

fs::path makeNewFolder(const fs::path &parent, QWidget *window)
{
    const fs::path folder = fileCommands::createUntitledFolder(parent, window);
    if (!folder.empty())
        IVUndoManager::sharedUndoManager().push(std::make_unique<NewFolderStep>(folder));
    return folder;
}

void removeNewFolder(const KXFSRef &folder)
{
    const fs::path path = folder.path();
    if (disksAnswer({path}, QApplication::activeWindow()) && rmdir(path.c_str()) == 0)
        BrowserWindowController::folderRemoved(path);
}
