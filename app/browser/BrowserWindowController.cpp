#include "BrowserWindowController.h"

#include "ActionRouter.h"
#include "BrowserMainView.h"
#include "BrowserOutlineView.h"
#include "BrowserPrefs.h"
#include "CommandMenu.h"
#include "DTCPathView.h"
#include "DisplayPrefs.h"
#include "IVSidebarViewController.h"
#include "IVSplitView.h"
#include "ImageSorting.h"
#include "ImageWindowController.h"
#include "KXFSRef.h"
#include "PreviewPanel.h"
#include "SearchField.h"
#include "ToolbarController.h"
#include "Workspace.h"
#include "fileCommands.h"
#include "text.h"
#include "theme.h"

#include <map>

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QMenuBar>
#include <QVBoxLayout>

namespace {

constexpr size_t historyLimit = 100;

constexpr QSize firstSize{1200, 780};

void takeFiles(const std::vector<std::filesystem::path> &files, const std::filesystem::path &folder,
    Qt::DropAction action)
{
    if (action == Qt::MoveAction && Workspace::onSameVolume(files, folder))
        fileCommands::moveInto(files, folder);
    else
        fileCommands::copyInto(files, folder);
}

ToolbarDefinition toolbarDefinition(QWidget *searchField)
{
    return {"Browser toolbar",
        {
            {"Navigator", text("Back and Forward"),
                {{"goBack", "tb_back", text("Back")}, {"goForward", "tb_forward", text("Forward")}}},
            {"Layout", text("View"),
                {{"selectIconView", "tb_iconview", text("Icons")},
                    {"selectStripView", "tb_stripview", text("Strip")},
                    {"selectListView", "tb_listview", text("List")}}},
            {"ToolsExt", text("Rotate"),
                {{"rotateLeft", "tb_rotateleft", text("Rotate Left")},
                    {"rotateRight", "tb_rotateright", text("Rotate Right")}}},
            {"Space", text("Space")},
            {"Search", text("Search"), {}, [=] { return searchField; }},
        },
        {"Navigator", "Layout", "ToolsExt", "Space", "Search"}};
}

} // namespace

BrowserWindowController::BrowserWindowController(const DirectoryList &directories)
    : m_images(new IVObjectsController(this))
    , m_splitView(new IVSplitView)
    , m_sidebar(new BrowserOutlineView(IVDirectoryRoot::sharedRoot()))
    , m_mainView(new BrowserMainView(
          *m_images, [this](ThumbnailView &thumbnails) { prepareThumbnails(thumbnails); }))
{
    s_viewers.append(this);
    setAttribute(Qt::WA_DeleteOnClose);
    setCentralWidget(m_splitView);
    m_splitView->addItem(
        {.identifier = "sidebar", .view = m_sidebar, .minimum = 100, .maximum = 500, .preferred = 220});
    m_splitView->addItem({.identifier = "main", .view = m_mainView, .minimum = 200, .isMain = true});
    addCommands();
    addSelectionCommands();
    addFileCommands();
    addToolbar();
    addInspector();
    ActionRouter::sharedRouter()->fillMenuBar(*menuBar());

    connect(m_sidebar, &BrowserOutlineView::directoriesSelected, this,
        [this] { selectDirectories(m_sidebar->selectedDirectories()); });
    connect(m_sidebar, &BrowserOutlineView::left, this,
        [this] { m_mainView->thumbnailView().widget()->setFocus(); });
    connect(m_images, &IVObjectsController::selectionDidChange, this,
        &BrowserWindowController::updateWindowTitle);
    connect(m_images, &IVObjectsController::imagesChanged, this, [this] {
        if (m_imageToSelect)
            selectImage(m_imageToSelect);
    });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        &BrowserWindowController::updateWindowTitle);

    const auto &loopImages = DisplayPrefs::sharedPrefs().loopImages;
    const auto follow = [this, &loopImages] { m_images->setLoop(loopImages()); };
    connect(&loopImages, &SettingBase::changed, this, follow);
    follow();
    ImageSorting::sharedPrefs().follow(*m_images);

    if (!restoreGeometry(m_savedFrame())) {
        resize(firstSize);
        setWindowState(Qt::WindowMaximized);
    }
    if (!m_splitView->setAutosaveName("Browser"))
        m_splitView->setCollapsed("inspector", true);
    showDirectories(directories);
    m_mainView->thumbnailView().widget()->setFocus();
}

BrowserWindowController::~BrowserWindowController()
{
    s_viewers.removeAll(this);
}

BrowserWindowController *BrowserWindowController::currentViewer()
{
    return s_viewers.isEmpty() ? nullptr : s_viewers.last();
}

// ---- Folders

void BrowserWindowController::selectDirectories(const DirectoryList &directories)
{
    if (directories.isEmpty() || directories == m_images->directories())
        return;
    m_back.push_back(m_images->directories());
    if (m_back.size() > historyLimit)
        m_back.erase(m_back.begin());
    m_forward.clear();
    showDirectories(directories);
}

void BrowserWindowController::showDirectories(const DirectoryList &directories)
{
    m_imageToSelect.reset();
    m_images->setDirectories(directories);
    m_sidebar->selectDirectories(directories);
    m_searchField->clear();
    updateWindowTitle();

    std::vector<std::filesystem::path> paths;
    for (const auto &directory : directories)
        paths.push_back(directory->path());
    BrowserPrefs::sharedPrefs().lastFolders.set(paths);
}

void BrowserWindowController::selectImage(const std::shared_ptr<IVImage> &image)
{
    m_imageToSelect = image;
    if (m_images->indexOfImage(image) < 0)
        return;
    m_images->selectImages({std::exchange(m_imageToSelect, nullptr)});
    m_mainView->thumbnailView().scrollSelectedImagesToVisible();
}

// Back or forward through the folders shown before.
void BrowserWindowController::go(std::vector<DirectoryList> &from, std::vector<DirectoryList> &to)
{
    to.push_back(m_images->directories());
    const DirectoryList directories = from.back();
    from.pop_back();
    showDirectories(directories);
}

void BrowserWindowController::updateWindowTitle()
{
    const DirectoryList &directories = m_images->directories();
    QString title = directories.isEmpty() ? QString() : directories.first()->name();
    if (const auto image = m_images->selectedImage())
        title = text("%1 - (%2)", {title, image->name()});
    setWindowTitle(title);
}

void BrowserWindowController::showGoToFolderSheet()
{
    auto &typed = BrowserPrefs::sharedPrefs().goToFolderPath;
    QDialog sheet(this);
    sheet.setWindowTitle(text("Go to Folder"));
    auto *column = new QVBoxLayout(&sheet);
    auto *field = new DTCPathView(typed());
    field->setMinimumWidth(420);
    field->selectAll();
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    buttons->addButton(text("Go"), QDialogButtonBox::AcceptRole);
    connect(buttons, &QDialogButtonBox::accepted, &sheet, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, &sheet, &QDialog::reject);
    column->addWidget(field);
    column->addWidget(buttons);
    if (sheet.exec() != QDialog::Accepted)
        return;
    typed.set(field->text());
    if (const auto directory = IVDirectoryRoot::sharedRoot().directoryAtPath(field->path()))
        selectDirectories({directory});
}

// ---- Images

void BrowserWindowController::prepareThumbnails(ThumbnailView &thumbnails)
{
    thumbnails.openImages = [this] { openImage(); };
    thumbnails.dropFiles = [this](
                               const auto &files, Qt::DropAction action) { dropOnThumbnails(files, action); };
    thumbnails.fillMenu = [this](CommandMenu &menu) {
        fillImageMenu(menu);
        menu.addSeparator();
        for (const char *command : {"newFolderWithSelection", "cut", "copy", "paste"})
            menu.addCommand(command);
    };
}

void BrowserWindowController::openImage()
{
    ImageWindowController::viewerWithImage(m_images->selectedImage(), *m_images);
}

// Folders are opened, files come into the folder shown.
void BrowserWindowController::dropOnThumbnails(
    const std::vector<std::filesystem::path> &files, Qt::DropAction action)
{
    DirectoryList folders;
    for (const std::filesystem::path &file : files) {
        std::error_code error;
        if (std::filesystem::is_directory(file, error))
            folders.append(IVDirectoryRoot::sharedRoot().directoryAtPath(file));
    }
    folders.removeAll(nullptr);
    if (!folders.isEmpty())
        selectDirectories(folders);
    else if (!m_images->directories().isEmpty())
        takeFiles(files, m_images->directories().first()->path(), action);
}

// Who is selected when the selected images are gone: the next one, else the one before.
std::shared_ptr<IVImage> BrowserWindowController::successor() const
{
    const auto isSelected = [this](int index) {
        return m_images->isImageSelected(m_images->imageAtIndex(index));
    };
    const int first = m_images->indexOfImage(m_images->selectedImage());
    int index = first;
    while (isSelected(index))
        ++index;
    if (index >= m_images->numberOfVisibleImages()) {
        for (index = first; isSelected(index);)
            --index;
    }
    return m_images->imageAtIndex(index);
}

void BrowserWindowController::moveToTrash()
{
    const auto next = successor();
    const fileCommands::Paths files = fileCommands::pathsOf(commandImages());
    if (fileCommands::moveToTrash(files, this) && next)
        selectImage(next);
}

void BrowserWindowController::newFolder()
{
    nameFolder(fileCommands::createUntitledFolder(m_images->directories().first()->path(), this));
}

// Another name would keep files that are still on their way from the folder.
void BrowserWindowController::newFolderWithSelection()
{
    const fileCommands::Paths files = fileCommands::pathsOf(commandImages());
    const std::filesystem::path folder =
        fileCommands::createUntitledFolder(files.front().parent_path(), this);
    fileCommands::moveInto(files, folder, [folder, self = QPointer(this)] {
        if (self)
            self->nameFolder(folder);
    });
}

// Shows a new folder and lets the user type its name.
void BrowserWindowController::nameFolder(const std::filesystem::path &folder)
{
    const auto directory = folder.empty() ? nullptr : IVDirectoryRoot::sharedRoot().directoryAtPath(folder);
    if (!directory)
        return;
    m_splitView->setCollapsed("sidebar", false);
    m_sidebar->editDirectory(directory);
    selectDirectories({directory});
}

void BrowserWindowController::previewAction()
{
    if (m_previewPanel) {
        m_previewPanel->close();
        return;
    }
    m_previewPanel = new PreviewPanel(*m_images, this);
    m_previewPanel->show();
}

void BrowserWindowController::zoomBy(int steps, QPointF point)
{
    m_mainView->zoomBy(steps, point);
}

void BrowserWindowController::swipe(QPointF distance)
{
    if (std::abs(distance.x()) > std::abs(distance.y()))
        pressInThumbnails(distance.x() > 0 ? Qt::Key_Right : Qt::Key_Left);
    else
        pressInThumbnails(distance.y() > 0 ? Qt::Key_Down : Qt::Key_Up);
}

// Every view of thumbnails knows what lies in a direction.
void BrowserWindowController::pressInThumbnails(Qt::Key arrow)
{
    QKeyEvent press(QEvent::KeyPress, arrow, Qt::NoModifier);
    QApplication::sendEvent(m_mainView->thumbnailView().widget(), &press);
}

// ---- Commands

void BrowserWindowController::addCommands()
{
    addCommand(
        "goBack", [this] { go(m_back, m_forward); }, [this] { return !m_back.empty(); });
    addCommand(
        "goForward", [this] { go(m_forward, m_back); }, [this] { return !m_forward.empty(); });
    addCommand("previewAction", [this] { previewAction(); });
    addCommand("showGoToFolderSheet", [this] { showGoToFolderSheet(); });
    addCommand("find", [this] { m_searchField->setFocus(Qt::ShortcutFocusReason); });
    addCommand("closeWindow", [this] { close(); });
    addCommand("refreshViews", [this] {
        IVDirectoryRoot::sharedRoot().scheduleRefresh();
        m_images->rearrangeObjects();
    });

    const auto isCollapsed = [this] { return m_splitView->isCollapsed(m_sidebar); };
    addCommand("switchSidebar", [=, this] { m_splitView->setCollapsed("sidebar", !isCollapsed()); }).title =
        [=] { return isCollapsed() ? text("Show Sidebar") : text("Hide Sidebar"); };
}

void BrowserWindowController::addSelectionCommands()
{
    using Select = std::function<void(IVObjectsController &)>;
    const auto add = [this](const QString &name, const Select &select, int minimum = 0) {
        addCommand(
            name,
            [=, this] {
                select(*m_images);
                m_mainView->thumbnailView().scrollSelectedImagesToVisible();
            },
            [=, this] { return m_images->selectedImages().size() >= minimum; });
    };
    add("selectAll", &IVObjectsController::selectAll);
    add("deselectAll", &IVObjectsController::clearSelection, 1);
    add("selectToBeginning", &IVObjectsController::selectToBeginning, 1);
    add("selectToEnd", &IVObjectsController::selectToEnd, 1);
    add("selectFlagged", &IVObjectsController::selectFlagged);
    add("invertSelection", &IVObjectsController::invertSelection);
    addCommand(
        "reduceSelection", [this] { m_images->selectImages({m_images->selectedImage()}); },
        [this] { return m_images->selectedImages().size() > 1; });
    addCommand(
        "openImage", [this] { openImage(); }, [this] { return m_images->selectedImage() != nullptr; });
}

void BrowserWindowController::addFileCommands()
{
    const auto hasImages = [this] { return !commandImages().isEmpty(); };
    const auto paths = [this] { return fileCommands::pathsOf(commandImages()); };
    addCommand(
        "cut", [=] { fileCommands::cut(paths()); }, hasImages);
    addCommand(
        "copy", [=] { fileCommands::copy(paths()); }, hasImages);
    addCommand(
        "paste", [this] { fileCommands::paste(m_images->directories().first()->path()); },
        [this] { return !m_images->directories().isEmpty() && fileCommands::canPaste(); });
    addCommand(
        "rename", [this] { m_mainView->thumbnailView().editName(); }, hasImages);
    addCommand(
        "moveToTrash", [this] { moveToTrash(); }, hasImages);
    addCommand(
        "newFolder", [this] { newFolder(); }, [this] { return !m_images->directories().isEmpty(); });
    addCommand(
        "newFolderWithSelection", [this] { newFolderWithSelection(); }, hasImages)
        .title = [this] {
        const auto count = commandImages().size();
        return text(
            count == 1 ? "New Folder with Selection (%1 item)" : "New Folder with Selection (%1 items)",
            {QString::number(count)});
    };
    m_sidebar->sidebarModel().dropFiles = takeFiles;
    m_sidebar->sidebarModel().rename = [this](const std::filesystem::path &folder, const QString &name) {
        return fileCommands::rename(folder, name, this);
    };
}

void BrowserWindowController::addToolbar()
{
    m_searchField = new SearchField(this);
    connect(m_searchField, &SearchField::searchChanged, this,
        [this] { m_images->setSearchEngine(m_searchField->searchEngine()); });
    addToolBar(new ToolbarController(toolbarDefinition(m_searchField), this));
}

void BrowserWindowController::addInspector()
{
    if (IVSidebarViewController::panels.empty())
        return;
    m_inspector = new IVSidebarViewController("browser");
    m_splitView->addItem(
        {.identifier = "inspector", .view = m_inspector, .minimum = 295, .maximum = 500, .preferred = 320});
    connect(m_images, &IVObjectsController::selectionDidChange, m_inspector,
        [this] { m_inspector->selectionDidChange(m_images->selectedImages(), m_images->selectedImage()); });
    connect(m_splitView, &IVSplitView::collapsedChanged, m_inspector,
        &IVSidebarViewController::updateSidebarSelection, Qt::QueuedConnection);

    const auto isCollapsed = [this] { return m_splitView->isCollapsed(m_inspector); };
    addCommand("switchInspector", [=, this] {
        m_splitView->setCollapsed("inspector", !isCollapsed());
    }).title = [=] { return isCollapsed() ? text("Show Inspector") : text("Hide Inspector"); };
}

// ---- The window

bool BrowserWindowController::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate) {
        s_viewers.removeAll(this);
        s_viewers.append(this);
    }
    return KXViewerWindowController::event(event);
}

// What the thumbnails leave.
void BrowserWindowController::keyPressEvent(QKeyEvent *event)
{
    static const std::map<int, QString> commands{{Qt::Key_Space, "previewAction"}, {Qt::Key_Plus, "zoomIn"},
        {Qt::Key_Minus, "zoomOut"}, {Qt::Key_MediaPlay, "openImage"},
        {Qt::Key_MediaTogglePlayPause, "openImage"}};
    const auto command = commands.find(event->key());
    if (command != commands.end() && !(event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)))
        ActionRouter::sharedRouter()->run(command->second);
    else if (event->key() == Qt::Key_MediaNext)
        pressInThumbnails(Qt::Key_Right);
    else if (event->key() == Qt::Key_MediaPrevious)
        pressInThumbnails(Qt::Key_Left);
    else
        KXViewerWindowController::keyPressEvent(event);
}

void BrowserWindowController::closeEvent(QCloseEvent *event)
{
    m_savedFrame.set(saveGeometry());
    KXViewerWindowController::closeEvent(event);
}
