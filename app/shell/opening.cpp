#include "opening.h"

#include "ActionRouter.h"
#include "BrowserPrefs.h"
#include "BrowserWindowController.h"
#include "DisplayPrefs.h"
#include "IVDirectoryRoot.h"
#include "ImageWindowController.h"
#include "OpenPanel.h"
#include "SignInPanel.h"
#include "alert.h"
#include "bringToFront.h"
#include "commandLine.h"
#include "entryNames.h"
#include "systemFolder.h"
#include "text.h"

#include <QApplication>
#include <QSet>
#include <QWindow>

namespace fs = std::filesystem;

namespace {

using DirectoryList = BrowserWindowController::DirectoryList;
using Paths = std::vector<fs::path>;

fs::file_status statusOf(const fs::path &path)
{
    const auto look = [path] {
        std::error_code error;
        const fs::file_status status = fs::status(path, error);
        const bool isPicture = fs::is_directory(status) && entryNames::isPicturePackage(path.native());
        return isPicture ? fs::file_status(fs::file_type::regular) : status;
    };
    return IVDirectoryRoot::sharedRoot().askBriefly(path, look).value_or(fs::file_status());
}

// A file stands for its folder.
DirectoryList existing(const Paths &paths)
{
    DirectoryList directories;
    for (const fs::path &path : paths) {
        const auto directory = IVDirectoryRoot::sharedRoot().directoryAtPath(path);
        if (directory && !directories.contains(directory))
            directories.append(directory);
    }
    return directories;
}

// There is always something to show: the home folder at worst.
DirectoryList firstDirectories(const Paths &wanted)
{
    for (const Paths &folders : std::initializer_list<Paths>{wanted,
             {BrowserPrefs::sharedPrefs().initialPath()}, {systemFolder(QStandardPaths::PicturesLocation)},
             {systemFolder(QStandardPaths::HomeLocation)}, {"/"}}) {
        if (const DirectoryList directories = existing(folders); !directories.isEmpty())
            return directories;
    }
    return {};
}

// The one in use, else the newest, if any is open.
ImageWindowController *currentViewer()
{
    if (auto *active = qobject_cast<ImageWindowController *>(QApplication::activeWindow()))
        return active;
    const auto &viewers = ImageWindowController::viewers();
    return viewers.isEmpty() ? nullptr : viewers.last();
}

// Whoever opens a whole folder's files by mistake can stop here.
bool mayOpenViewer()
{
    constexpr int enough = 10;
    if (DisplayPrefs::sharedPrefs().singleWindowPreview() || ImageWindowController::viewers().size() < enough)
        return true;
    const Alert question{.message = text("Alert"),
        .information = text("There are 10 preview windows opened.\nDo you want to open a new one?"),
        .buttons = {text("No"), text("Yes")},
        .escapeButton = 0};
    return runAlert(QApplication::activeWindow(), question).button == 1;
}

// A viewer that was there before goes along with the browser from now on.
BrowserWindowController &show(BrowserWindowController &browser)
{
    bringToFront(browser);
    if (const auto *viewer = currentViewer())
        browser.imageController()->addChild(*viewer->imageController());
    return browser;
}

BrowserWindowController &browserWith(const DirectoryList &directories)
{
    auto *browser = BrowserWindowController::currentBrowser();
    if (!browser)
        return show(*new BrowserWindowController(directories));
    browser->selectDirectories(directories);
    return show(*browser);
}

// Where viewer and browser go together, the browser turns to the file, or will when it opens.
bool openInViewer(const fs::path &file)
{
    if (!DisplayPrefs::sharedPrefs().syncBrowserViewerWindows())
        return ImageWindowController::viewerWithPath(file);
    BrowserPrefs::sharedPrefs().lastFolders.set({file.parent_path()});
    auto *browser = BrowserWindowController::currentBrowser();
    const auto image = IVImage::imageWithPath(file);
    if (!browser || !image)
        return ImageWindowController::viewerWithPath(file);
    browser->selectDirectories(existing({file}));
    return ImageWindowController::viewerWithImage(image, *browser->imageController());
}

// One viewer shows the first and steps through all, in their order, whatever folders they lie in.
void openTogether(const Paths &files)
{
    ImageList images;
    QSet<KXFSRef> known; // a file that was given twice stays at its first place
    for (const fs::path &file : files) {
        const auto image = IVImage::imageWithPath(file);
        if (!image || known.contains(image->fsRef()))
            continue;
        known.insert(image->fsRef());
        images.append(image);
    }
    const DirectoryList folders = existing(files);
    if (images.isEmpty() || !opening::canOpen())
        return;
    BrowserWindowController *browser = nullptr;
    if (DisplayPrefs::sharedPrefs().syncBrowserViewerWindows()) {
        BrowserPrefs::sharedPrefs().lastFolders.set(pathsOf(folders));
        browser = BrowserWindowController::currentBrowser();
    }
    if (browser) {
        browser->selectDirectories(folders);
        ImageWindowController::viewerWithImages(images, *browser->imageController());
    } else {
        IVObjectsController list;
        list.setDirectories(folders);
        ImageWindowController::viewerWithImages(images, list);
    }
}

void openInViewers(const Paths &files)
{
    if (files.size() > 1 && DisplayPrefs::sharedPrefs().singleWindowPreview())
        return openTogether(files);
    for (const fs::path &file : files) {
        if (!mayOpenViewer())
            break;
        opening::openFileOrDirectory(file);
    }
}

// All folders come into the browser together, and so do those of files if the user wants that.
void openFiles(const Paths &paths)
{
    Paths folders;
    Paths files;
    for (const fs::path &path : paths) {
        const fs::file_status status = statusOf(path);
        if (fs::exists(status))
            (fs::is_directory(status) ? folders : files).push_back(path);
    }
    const bool showsFolders = BrowserPrefs::sharedPrefs().startWithFolderOfDroppedImage();
    if (showsFolders)
        folders.insert(folders.end(), files.begin(), files.end());
    else
        openInViewers(files);
    const DirectoryList directories = existing(folders);
    if (directories.isEmpty() || (!showsFolders && !opening::canOpen()))
        return;
    BrowserWindowController &browser = browserWith(directories);
    if (showsFolders && !files.empty())
        browser.selectImage(IVImage::imageWithPath(files.front()));
}

// None when no browser or viewer is open.
QWidget *currentWindow()
{
    if (QWidget *viewer = currentViewer())
        return viewer;
    return BrowserWindowController::currentBrowser();
}

void reopen()
{
    if (QWidget *window = currentWindow())
        bringToFront(*window);
    else if (QGuiApplication::queryKeyboardModifiers().testFlag(Qt::ShiftModifier))
        opening::newBrowserFromLastFolders();
    else
        opening::newBrowser();
}

void openCopiedPath()
{
    if (const fs::path path = copiedPath(); path.empty() || !opening::openFileOrDirectory(path))
        alert(QApplication::activeWindow(), text("Error: couldn't open file."));
}

// As soon as a window has the keyboard, which may need the user's click.
void openCopiedPathFromWindow()
{
    reopen();
    if (QGuiApplication::focusWindow())
        return openCopiedPath();
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp, openCopiedPath,
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

} // namespace

void opening::receive(const AppInstance::Message &message)
{
    if (message.kind == AppInstance::Message::Kind::Clipboard)
        return openCopiedPathFromWindow();
    if (!message.callback.isEmpty()) {
        SignInPanel::receiveCallback(QUrl::fromEncoded(message.callback));
        if (currentWindow())
            return;
    }
    if (message.kind == AppInstance::Message::Kind::Service)
        std::ranges::for_each(message.paths, openFileOrDirectory);
    else
        openFiles(message.paths);
    // A program without a window could not even be ended.
    if (message.paths.empty() || !currentWindow())
        reopen();
}

bool opening::canOpen()
{
    const auto *viewer = qobject_cast<ImageWindowController *>(QApplication::activeWindow());
    return !viewer || !viewer->isFullScreen();
}

bool opening::openFileOrDirectory(const fs::path &path)
{
    const fs::file_status status = statusOf(path);
    if (!canOpen() || !fs::exists(status))
        return false;
    if (!fs::is_directory(status))
        return openInViewer(path);
    const DirectoryList directories = existing({path});
    if (directories.isEmpty())
        return false;
    browserWith(directories);
    return true;
}

void opening::open()
{
    const fs::path start = BrowserPrefs::sharedPrefs().initialPath();
    fs::path chosen;
    {
        // Its list of completions holds every key and click of the desktop until the panel is gone.
        OpenPanel panel(ActionRouter::sharedRouter()->window(),
            start.empty() ? systemFolder(QStandardPaths::HomeLocation) : start);
        if (panel.exec() != QDialog::Accepted)
            return;
        chosen = panel.chosen();
    }
    openFileOrDirectory(chosen);
}

void opening::newBrowser()
{
    if (BrowserPrefs::sharedPrefs().startWithLastFolders())
        newBrowserFromLastFolders();
    else
        show(*new BrowserWindowController(firstDirectories({})));
}

void opening::newBrowserFromLastFolders()
{
    show(*new BrowserWindowController(firstDirectories(BrowserPrefs::sharedPrefs().lastFolders())));
}

void opening::newEmptyBrowser()
{
    BrowserPrefs::sharedPrefs().lastFolders.set({}); // nor shall the next start open what was avoided now
    show(*new BrowserWindowController(DirectoryList()));
}

void opening::browseViewedImage()
{
    // One that is open stays where the user left it.
    const auto &viewers = ImageWindowController::viewers();
    if (BrowserWindowController::currentBrowser() || viewers.isEmpty())
        return;
    const auto *active = qobject_cast<ImageWindowController *>(QApplication::activeWindow());
    const auto image = (active ? active : viewers.last())->visibleImage();
    if (const DirectoryList directories = existing({image->path()}); !directories.isEmpty())
        browserWith(directories).selectImage(image);
}
