#include "opening.h"

#include "BrowserPrefs.h"
#include "BrowserWindowController.h"
#include "DisplayPrefs.h"
#include "IVDirectoryRoot.h"
#include "ImageWindowController.h"
#include "alert.h"
#include "text.h"

#include <QApplication>
#include <QFileDialog>
#include <QStandardPaths>

namespace fs = std::filesystem;

namespace {

using DirectoryList = BrowserWindowController::DirectoryList;

DirectoryList existing(const std::vector<fs::path> &folders)
{
    DirectoryList directories;
    for (const fs::path &folder : folders) {
        const auto directory = IVDirectoryRoot::sharedRoot().directoryAtPath(folder);
        if (directory && !directories.contains(directory))
            directories.append(directory);
    }
    return directories;
}

// There is always something to show: the home folder at worst.
DirectoryList firstDirectories()
{
    const BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    const auto systemFolder = [](QStandardPaths::StandardLocation location) {
        return fs::path(QStandardPaths::writableLocation(location).toStdString());
    };
    std::vector<std::vector<fs::path>> choices{{prefs.initialPath()},
        {systemFolder(QStandardPaths::PicturesLocation)}, {systemFolder(QStandardPaths::HomeLocation)},
        {"/"}};
    if (prefs.startWithLastFolders())
        choices.insert(choices.begin(), prefs.lastFolders());
    for (const auto &folders : choices) {
        if (const DirectoryList directories = existing(folders); !directories.isEmpty())
            return directories;
    }
    return {};
}

void show(QWidget &window)
{
    window.show();
    window.raise();
    window.activateWindow();
}

// Nothing when no browser or viewer is open.
QWidget *lastWindow()
{
    if (auto *active = qobject_cast<KXViewerWindowController *>(QApplication::activeWindow()))
        return active;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (qobject_cast<KXViewerWindowController *>(window))
            return window;
    }
    return nullptr;
}

// Whoever opens a whole folder's files by mistake can stop here.
bool mayOpenViewer()
{
    constexpr int enough = 10;
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto isViewer = [](QWidget *window) { return qobject_cast<ImageWindowController *>(window); };
    return DisplayPrefs::sharedPrefs().singleWindowPreview()
        || std::ranges::count_if(windows, isViewer) < enough
        || runAlert(QApplication::activeWindow(),
               {.message = text("Alert"),
                   .information =
                       text("There are 10 preview windows opened.\nDo you want to open a new one?"),
                   .buttons = {text("No"), text("Yes")},
                   .escapeButton = 0})
               .button
        == 1;
}

// The system's panels take either files or folders.
class OpenPanel : public QFileDialog {
public:
    OpenPanel(QWidget *window, const QString &folder)
        : QFileDialog(window, text("Open"), folder)
    {
        setOption(DontUseNativeDialog);
        setFileMode(Directory);
        setNameFilter(text("All files") + " (*)");
        setLabelText(FileName, text("Name:"));
        setLabelText(Accept, text("Open"));
    }

    QString chosen() const { return selectedFiles().value(0); }

private:
    void accept() override
    {
        if (QFile::exists(chosen()))
            QDialog::accept();
    }
};

BrowserWindowController &browserWith(const DirectoryList &directories)
{
    auto *browser = BrowserWindowController::currentViewer();
    if (browser)
        browser->selectDirectories(directories);
    else
        browser = new BrowserWindowController(directories);
    show(*browser);
    return *browser;
}

} // namespace

void opening::openAll(const std::vector<std::string> &paths)
{
    std::vector<fs::path> folders;
    bool isOpen = false;
    for (const fs::path path : paths) {
        std::error_code error;
        if (fs::is_directory(path, error))
            folders.push_back(path);
        else if (!mayOpenViewer())
            break;
        else if (openFileOrDirectory(path))
            isOpen = true;
    }
    if (const DirectoryList directories = existing(folders); !directories.isEmpty())
        browserWith(directories);
    else if (QWidget *window = isOpen ? nullptr : lastWindow())
        show(*window);
    else if (!isOpen)
        newBrowser();
}

bool opening::openFileOrDirectory(const fs::path &path)
{
    std::error_code error;
    const bool isFolder = fs::is_directory(path, error);
    const DirectoryList directories = fs::exists(path, error) ? existing({path}) : DirectoryList();
    if (directories.isEmpty())
        return false;
    if (!isFolder && !BrowserPrefs::sharedPrefs().startWithFolderOfDroppedImage())
        return ImageWindowController::viewerWithPath(path);
    browserWith(directories);
    return true;
}

void opening::open()
{
    const fs::path start = BrowserPrefs::sharedPrefs().initialPath();
    OpenPanel panel(QApplication::activeWindow(),
        start.empty() ? QStandardPaths::writableLocation(QStandardPaths::HomeLocation)
                      : QFile::decodeName(start.c_str()));
    if (panel.exec() == QDialog::Accepted)
        openFileOrDirectory(QFile::encodeName(panel.chosen()).toStdString());
}

void opening::newBrowser()
{
    show(*new BrowserWindowController(firstDirectories()));
}

void opening::showInBrowser(const std::shared_ptr<IVImage> &image)
{
    const auto directory = IVDirectoryRoot::sharedRoot().directoryAtPath(image->path());
    if (directory)
        browserWith({directory}).selectImage(image);
}
