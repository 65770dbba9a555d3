#include "browserFileCommands.h"

#include "BrowserWindowController.h"
#include "CameraDrag.h"
#include "IVDirectoryRoot.h"
#include "ThumbnailView.h"
#include "Workspace.h"
#include "browserSources.h"
#include "cameraCommands.h"
#include "copyImages.h"
#include "entryNames.h"
#include "importImages.h"
#include "isGone.h"
#include "newFolders.h"
#include "text.h"

#include <algorithm>

namespace fs = std::filesystem;
using fileCommands::Paths;

namespace {

using NameFolder = std::function<void(const fs::path &)>;

void pasteImages(const fs::path &folder)
{
    if (const CameraDrag *copied = copiedFromCamera())
        importImages(copied->images, {.destinationFolder = folder});
    else
        fileCommands::paste(folder);
}

// Who is selected when the selected images are gone: the next one, else the one before.
std::shared_ptr<IVImage> successor(const IVObjectsController &list)
{
    const auto firstOther = [&list](int step) {
        int index = list.indexOfImage(list.selectedImage());
        while (list.isImageSelected(list.imageAtIndex(index)))
            index += step;
        return list.imageAtIndex(index);
    };
    const auto next = firstOther(1);
    return next ? next : firstOther(-1);
}

// The list hears of it a moment later, and a second press must not find the same images selected.
void deleteFiles(BrowserWindowController &browser)
{
    const ImageList images = browser.orderedImages();
    if (const auto camera = cameraOf(browser.imageController()->directories()))
        return deleteFromCamera(*camera, images, &browser);
    const auto next = successor(*browser.imageController());
    const auto deleted = browser.imageController()->selectedImage();
    // Whoever compares several may mean only the marked one.
    const bool mayTrash =
        fileCommands::moveToTrash(fileCommands::pathsOf(images), &browser, browser.showsSideBySide());
    if (mayTrash && next && isGone(*deleted))
        browser.selectImage(next);
}

void newFolder(BrowserWindowController &browser, const NameFolder &nameFolder)
{
    if (const fs::path folder = makeNewFolder(browser.folder(), &browser); !folder.empty())
        nameFolder(folder);
}

// Where the window shows a folder, the new one comes into that, even if the files lie deeper. It is named at
// the end: another name would keep files that are still on their way from the folder.
void newFolderWithSelection(BrowserWindowController &browser, const NameFolder &nameFolder)
{
    const Paths files = fileCommands::pathsOf(browser.takeImages());
    const fs::path parent = browser.folder().empty() ? files.front().parent_path() : browser.folder();
    const fs::path folder = fileCommands::createUntitledFolder(parent, &browser);
    if (folder.empty())
        return;
    const QPointer window(&browser);
    const auto nameIt = [=] {
        if (window)
            nameFolder(folder);
    };
    fileCommands::moveInto(
        files, folder, nameIt, std::bind_front(removeNewFolder, KXFSRef::fsRefForPath(folder)));
}

QString newFolderTitle(qsizetype count)
{
    if (count == 0)
        return text("New Folder with Selection");
    return text(count == 1 ? "New Folder with Selection (%1 item)" : "New Folder with Selection (%1 items)",
        {QString::number(count)});
}

} // namespace

void addFileCommands(BrowserWindowController &browser, const NameFolder &nameFolder)
{
    const IVObjectsController &list = *browser.imageController();
    const auto canMove = [&list] { return areMovable(list.selectedImages()); };
    const auto canDelete = [=, &list] {
        return cameraOf(list.directories()) ? !list.selectedImages().isEmpty() : canMove();
    };
    const auto hasFolder = [&browser] { return !browser.folder().empty(); };
    browser.addCommand(
        "cut", [&browser] { fileCommands::cut(fileCommands::pathsOf(browser.takeImages())); }, canMove);
    browser.addCommand(
        "paste", [&browser] { pasteImages(browser.folder()); },
        [=] { return hasFolder() && (copiedFromCamera() || fileCommands::canPaste()); });
    browser.addCommand(
        "moveToTrash", [&browser] { deleteFiles(browser); }, canDelete);
    browser.addCommand(
        "newFolder", [=, &browser] { newFolder(browser, nameFolder); }, hasFolder);
    Command &withSelection = browser.addCommand(
        "newFolderWithSelection", [=, &browser] { newFolderWithSelection(browser, nameFolder); },
        [=, &list] { return canMove() && list.directories().size() == 1; });
    withSelection.title = [&list] { return newFolderTitle(list.selectedImages().size()); };
}

void dropOnThumbnails(BrowserWindowController &browser, const Paths &files, Qt::DropAction action)
{
    if (files.empty())
        return;
    const auto findFolders = [files] {
        Paths folders;
        std::error_code error;
        std::ranges::copy_if(files, std::back_inserter(folders), [&](const fs::path &file) {
            return !entryNames::isPicturePackage(file.native()) && fs::is_directory(file, error);
        });
        return folders;
    };
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    const auto found = root.askBriefly(files.front(), findFolders); // they come from one place
    BrowserWindowController::DirectoryList folders;
    for (const fs::path &folder : found.value_or(Paths()))
        folders.append(root.directoryAtPath(folder));
    folders.removeAll(nullptr);
    if (!folders.isEmpty())
        browser.selectDirectories(folders);
    else if (!browser.folder().empty())
        dropOnFolder(files, browser.folder(), action);
}

void dropOnFolder(const Paths &files, const fs::path &folder, Qt::DropAction action)
{
    if (action == Qt::MoveAction && Workspace::onSameVolume(files, folder))
        fileCommands::moveInto(files, folder);
    else
        fileCommands::copyInto(files, folder);
}
