#include "ImageWindowController.h"

#include "ActionRouter.h"
#include "BrowserPrefs.h"
#include "CommandMenu.h"
#include "DisplayPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVLoadingView.h"
#include "IVObjectsController.h"
#include "IVSidebarViewController.h"
#include "IVSplitView.h"
#include "ImageManager.h"
#include "ImageSorting.h"
#include "ToolbarController.h"
#include "Workspace.h"
#include "fileCommands.h"
#include "text.h"

#include <algorithm>
#include <chrono>

#include <QKeyEvent>
#include <QLayout>
#include <QMenuBar>
#include <QPropertyAnimation>
#include <QScreen>
#include <QWindow>

using namespace std::chrono_literals;
using Mode = ZoomController::Mode;

namespace {

// A picture that takes longer is shown as far as it has arrived.
constexpr auto patience = 1500ms;
// The same for the window itself, when nobody knows how large it shall be.
constexpr auto firstPatience = 400ms;
// One turn of the wheel is one image; only who goes on turning moves on.
constexpr quint64 wheelPause = 400; // milliseconds

constexpr QSize smallestWindow(300, 300);
constexpr QSize usualCanvas(800, 600); // for what has no size
constexpr QPoint cascadeStep(24, 24); // from one window to the next

ToolbarDefinition toolbarDefinition()
{
    return {"Image-toolbar",
        {
            {"Navigator", text("Previous and Next"),
                {{"prevImage", "tb_back", text("Previous Image")},
                    {"nextImage", "tb_forward", text("Next Image")}}},
            {"Zoom", text("Zoom"),
                {{"zoomIn", "tb_zoomin", text("Zoom In")}, {"zoomOut", "tb_zoomout", text("Zoom Out")},
                    {"actualSize", "tb_zoomeq", text("Actual Size")}}},
            {"ZoomExt", text("Fit"),
                {{"zoomToFit", "tb_zoomfit", text("Fit to Window")},
                    {"zoomToFillScreen", "tb_zoompano", text("Fill Window")}}},
            {"ToolsExt", text("Rotate"),
                {{"rotateLeft", "tb_rotateleft", text("Rotate Left")},
                    {"rotateRight", "tb_rotateright", text("Rotate Right")}}},
            {"Space", text("Space")},
            {"Fullscreen", text("Full Screen"), {{"toggleFullScreen", "tb_fullscreen", text("Full Screen")}}},
        },
        {"Navigator", "Zoom", "ZoomExt", "ToolsExt", "Space", "Fullscreen"}};
}

// Whether a new window opens where the last one was, instead of fitting its image.
bool keepsFrame()
{
    const auto &display = DisplayPrefs::sharedPrefs();
    return display.centerWindowFrame() ? !display.resizeWindowToImageSize() : display.singleWindowPreview();
}

} // namespace

// ---- Opening

ImageWindowController *ImageWindowController::viewerWithPath(const std::filesystem::path &path)
{
    const auto image = IVImage::imageWithPath(path);
    const auto directory = image ? IVDirectoryRoot::sharedRoot().directoryAtPath(path) : nullptr;
    if (!directory)
        return nullptr;
    ImageWindowController &viewer = ImageWindowController::viewer();
    auto *list = new IVObjectsController(&viewer);
    ImageSorting::sharedPrefs().follow(*list);
    list->setDirectories({directory});
    viewer.viewImage(image, list);
    return &viewer;
}

ImageWindowController *ImageWindowController::viewerWithImage(
    const std::shared_ptr<IVImage> &image, IVObjectsController &list)
{
    ImageWindowController &viewer = ImageWindowController::viewer();
    viewer.viewImage(image, list.createChild(&viewer));
    return &viewer;
}

ImageWindowController &ImageWindowController::viewer()
{
    if (s_viewers.isEmpty() || !DisplayPrefs::sharedPrefs().singleWindowPreview())
        return *new ImageWindowController;
    return *s_viewers.last();
}

ImageWindowController::ImageWindowController()
    : m_canvas(new ImageViewCanvas(m_zoom, this))
    , m_loadingView(new IVLoadingView(m_canvas))
    , m_splitView(new IVSplitView)
{
    s_viewers.append(this);
    setAttribute(Qt::WA_DeleteOnClose);
    m_splitView->addItem({.identifier = "main", .view = m_canvas, .minimum = 100, .isMain = true});
    setCentralWidget(m_splitView);
    m_canvas->setFocus();
    addCommands();
    addInspector();
    addToolbar();

    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &ImageWindowController::startProgressiveDisplay);
    connect(&ImageManager::shared(), &ImageManager::loading, this, &ImageWindowController::showWhatArrived);
    connect(&ImageManager::shared(), &ImageManager::loaded, this, &ImageWindowController::imageLoaded);
    connect(&ImageManager::shared(), &ImageManager::failed, this, &ImageWindowController::imageFailed);
    connect(m_canvas, &ImageViewCanvas::imageDisplayed, this, &ImageWindowController::imageDisplayed);
    connect(m_canvas, &ImageViewCanvas::pictureResized, this, &ImageWindowController::adjustWindowSize);
    connect(m_canvas, &ImageViewCanvas::doubleClicked, this, [this] {
        if (isFullScreen())
            toggleFullScreen();
        else
            close();
    });
    m_canvas->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_canvas, &QWidget::customContextMenuRequested, this, [this](QPoint point) {
        CommandMenu menu;
        fillImageMenu(menu);
        menu.exec(m_canvas->mapToGlobal(point));
    });
    connect(&m_zoom, &ZoomController::changed, this, &ImageWindowController::fitWindowToZoom);
    connect(&DisplayPrefs::sharedPrefs().loopImages, &SettingBase::changed, this,
        [this] { m_list->setLoop(DisplayPrefs::sharedPrefs().loopImages()); });
}

ImageWindowController::~ImageWindowController()
{
    s_viewers.removeAll(this);
}

void ImageWindowController::addCommands()
{
    const auto addStep = [this](const QString &name, int steps) {
        addCommand(
            name, [=, this] { step(steps); }, [=, this] { return canStep(steps); });
    };
    addStep("prevImage", -1);
    addStep("nextImage", 1);
    addStep("prevTenImage", -10);
    addStep("nextTenImage", 10);
    addCommand("prevFrame", [this] { stepFrame(-1); });
    addCommand("nextFrame", [this] { stepFrame(1); });
    addCommand("startStopAnimation", [this] { startStopAnimation(); });
    // The list turns to the neighbour once the file has gone.
    addCommand(
        "moveToTrash", [this] { fileCommands::moveToTrash(fileCommands::pathsOf(commandImages()), this); },
        [this] { return image() != nullptr; });
    addCommand("closeWindow", [this] { closeWindow(); });
    Command &fullScreen = addCommand("toggleFullScreen", [this] { toggleFullScreen(); });
    fullScreen.title = [this] { return isFullScreen() ? text("Exit Fullscreen") : text("Fullscreen"); };
    m_zoom.addCommands(*this);
}

void ImageWindowController::addInspector()
{
    if (IVSidebarViewController::panels.empty())
        return;
    m_inspector = new IVSidebarViewController("viewer");
    m_splitView->addItem(
        {.identifier = "inspector", .view = m_inspector, .minimum = 295, .maximum = 600, .preferred = 310});
    if (!m_splitView->setAutosaveName("Viewer"))
        m_splitView->setCollapsed("inspector", true);
    connect(m_splitView, &IVSplitView::collapsedChanged, m_inspector,
        &IVSidebarViewController::updateSidebarSelection, Qt::QueuedConnection);

    const auto isCollapsed = [this] { return m_splitView->isCollapsed(m_inspector); };
    addCommand("switchInspector", [=, this] {
        const QSize canvas = m_canvas->size();
        m_splitView->setCollapsed("inspector", !isCollapsed());
        fitWindow(canvas);
        fitWindow(canvas); // with room, the inspector has grown to the size it had before
    }).title = [=] { return isCollapsed() ? text("Show Inspector") : text("Hide Inspector"); };
}

void ImageWindowController::addToolbar()
{
    m_toolbar = new ToolbarController(toolbarDefinition(), this);
    addToolBar(m_toolbar);
    ActionRouter::sharedRouter()->fillMenuBar(*menuBar());
}

// ---- Loading

void ImageWindowController::viewImage(const std::shared_ptr<IVImage> &image, IVObjectsController *list)
{
    delete std::exchange(m_list, list);
    m_list->setLoop(DisplayPrefs::sharedPrefs().loopImages());
    connect(
        m_list, &IVObjectsController::selectionDidChange, this, &ImageWindowController::selectionDidChange);
    connect(m_list, &IVObjectsController::imagesChanged, this,
        [this](const ImageList &, const ImageList &updated, const ImageList &removed) {
            imagesChanged(updated, removed);
        });
    viewImage(image);
    if (isVisible()) {
        raise();
        activateWindow();
    } else if (!image->size().isEmpty()) {
        firstShow();
    }
}

// The image on screen stays until this one is loaded.
void ImageWindowController::viewImage(const std::shared_ptr<IVImage> &image)
{
    m_scheduledImage = image;
    m_request = ImageManager::shared().loadImage(image);
    m_list->setCurrentImage(image); // loads its neighbours after it
    switch (image->state()) {
    case IVImage::State::Loaded:
        imageLoaded(image);
        break;
    case IVImage::State::Failed:
        imageFailed(image);
        break;
    default:
        m_patience.start(isVisible() ? patience : firstPatience);
    }
}

void ImageWindowController::imageLoaded(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    m_scheduledImage.reset();
    m_patience.stop();
    m_loadingView->hide();
    // A part of it may be on screen already.
    const auto *drawable = image == m_canvas->image() ? m_canvas->drawable() : nullptr;
    if (!drawable || drawable->picture() != image->picture())
        m_canvas->setImage(image);
}

void ImageWindowController::imageFailed(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    const bool isHidden = BrowserPrefs::sharedPrefs().hideUnknownImages();
    const auto other = isHidden ? m_list->neighbourOf(image, m_direction) : nullptr;
    if (other && other != image)
        viewImage(other);
    else
        imageLoaded(image);
}

void ImageWindowController::startProgressiveDisplay()
{
    if (isVisible()) {
        m_loadingView->show();
    } else {
        firstShow();
        m_patience.start(patience);
    }
    showWhatArrived(m_scheduledImage);
}

void ImageWindowController::showWhatArrived(const std::shared_ptr<IVImage> &image)
{
    const bool isDue = image == m_scheduledImage && (m_loadingView->isVisible() || !this->image());
    const auto picture = image->picture();
    if (isDue && isVisible() && image != this->image() && picture && picture->numberOfFrames() > 0)
        m_canvas->setImage(image);
}

void ImageWindowController::imageDisplayed()
{
    updateWindowTitle();
    if (m_inspector)
        m_inspector->selectionDidChange({image()}, image());
    if (isVisible())
        adjustWindowSize();
    else
        firstShow();
    ActionRouter::sharedRouter()->update();
}

const std::shared_ptr<IVImage> &ImageWindowController::visibleImage() const
{
    return image() ? image() : m_scheduledImage;
}

void ImageWindowController::updateWindowTitle()
{
    QString title = visibleImage()->name();
    const IVImageDrawable *drawable = m_canvas->drawable();
    if (drawable && drawable->numberOfFrames() > 1)
        title += QString(" [%1/%2]").arg(drawable->frame() + 1).arg(drawable->numberOfFrames());
    setWindowTitle(title);
}

// The browser chose another image, or the neighbour takes the place of one that is gone.
void ImageWindowController::selectionDidChange()
{
    const auto current = m_list->currentImage();
    auto selected = m_list->selectedImage();
    // A damaged picture that the list has hidden is passed in the direction of the last step.
    if (current && current->state() == IVImage::State::Failed && m_list->indexOfImage(current) < 0) {
        if (const auto next = m_list->neighbourOf(current, m_direction))
            selected = next;
    }
    if (selected && current && !selected->isEqualToLinkedImage(*current))
        viewImage(selected);
}

void ImageWindowController::imagesChanged(const ImageList &updated, const ImageList &removed)
{
    const auto isShown = [this](
                             const auto &other) { return image() && other->isEqualToLinkedImage(*image()); };
    if (std::ranges::any_of(removed, isShown) && m_list->numberOfVisibleImages() == 0)
        close();
    else if (std::ranges::any_of(updated, isShown) && image()->state() == IVImage::State::Unloaded)
        viewImage(image());
}

ImageList ImageWindowController::commandImages() const
{
    return image() ? ImageList{image()} : ImageList();
}

// ---- Navigation

bool ImageWindowController::canStep(int steps) const
{
    return m_list && m_list->neighbourOf(m_list->currentImage(), steps);
}

void ImageWindowController::step(int steps)
{
    m_direction = steps > 0 ? 1 : -1;
    if (const auto image = m_list->neighbourOf(m_list->currentImage(), steps))
        viewImage(image);
}

void ImageWindowController::stepFrame(int steps)
{
    if (IVImageDrawable *drawable = m_canvas->drawable()) {
        drawable->setAnimating(false);
        drawable->setFrame(drawable->frame() + steps);
        updateWindowTitle();
    }
}

void ImageWindowController::moveUp()
{
    const IVImageDrawable *drawable = m_canvas->drawable();
    if (drawable && drawable->frame() > 0)
        stepFrame(-1);
    else
        step(-1);
}

void ImageWindowController::moveDown()
{
    const IVImageDrawable *drawable = m_canvas->drawable();
    if (drawable && drawable->frame() < drawable->numberOfFrames() - 1)
        stepFrame(1);
    else
        step(1);
}

void ImageWindowController::startStopAnimation()
{
    m_canvas->startStopAnimation();
    updateWindowTitle(); // with the frame that it stopped at
}

void ImageWindowController::showInBrowser()
{
    const auto image = visibleImage();
    close();
    if (openBrowser)
        openBrowser(image);
}

// ---- Keys, wheel and gestures

void ImageWindowController::keyPressEvent(QKeyEvent *event)
{
    using Self = ImageWindowController;
    static const std::map<int, std::function<void(Self &)>> actions{
        {Qt::Key_Enter, &Self::showInBrowser},
        {Qt::Key_Return, &Self::showInBrowser},
        {Qt::Key_Escape, &Self::closeWindow},
        {Qt::Key_Space, &Self::startStopAnimation},
        {Qt::Key_Left, [](Self &self) { self.step(-1); }},
        {Qt::Key_Right, [](Self &self) { self.step(1); }},
        {Qt::Key_Up, &Self::moveUp},
        {Qt::Key_Down, &Self::moveDown},
        {Qt::Key_PageUp, [](Self &self) { self.step(-10); }},
        {Qt::Key_PageDown, [](Self &self) { self.step(10); }},
        {Qt::Key_MediaPrevious, [](Self &self) { self.step(-1); }},
        {Qt::Key_MediaNext, [](Self &self) { self.step(1); }},
        {Qt::Key_MediaPlay, &Self::showInBrowser},
        {Qt::Key_MediaTogglePlayPause, &Self::showInBrowser},
    };
    const auto action = actions.find(event->key());
    if (action == actions.end() || event->modifiers() & ~Qt::KeypadModifier) {
        KXViewerWindowController::keyPressEvent(event);
        return;
    }
    // Who holds a key sees every image on the way.
    const bool isBehind = image() != m_list->currentImage();
    if (!event->isAutoRepeat() || !isBehind)
        action->second(*this);
}

void ImageWindowController::wheelEvent(QWheelEvent *event)
{
    const int steps = m_wheel.add(*event);
    if (steps == 0)
        return;
    const quint64 time = event->timestamp();
    const bool isFirst = time - m_lastTurn > wheelPause;
    if (isFirst)
        m_firstTurn = time;
    else if (time - m_firstTurn < wheelPause)
        return;
    m_lastTurn = time;
    step(steps > 0 ? -1 : 1);
}

void ImageWindowController::swipe(QPointF distance)
{
    if (std::abs(distance.x()) > std::abs(distance.y()))
        step(distance.x() > 0 ? 1 : -1);
    else if (distance.y() > 0)
        moveDown();
    else
        moveUp();
}

void ImageWindowController::zoomBy(int steps, QPointF point)
{
    m_zoom.zoomBy(steps, m_canvas->mapFromGlobal(point));
}

// ---- Full screen

void ImageWindowController::toggleFullScreen()
{
    if (!isFullScreen() && m_zoom.mode() == Mode::FitScreen)
        m_zoom.setMode(Mode::Fit);
    setWindowState(windowState() ^ Qt::WindowFullScreen);
}

void ImageWindowController::changeEvent(QEvent *event)
{
    KXViewerWindowController::changeEvent(event);
    if (event->type() != QEvent::WindowStateChange)
        return;
    m_toolbar->setVisible(!isFullScreen());
    menuBar()->setVisible(!isFullScreen());
    if (m_inspector)
        m_inspector->setVisible(!isFullScreen());
    m_canvas->setFullscreen(isFullScreen());
    if (!isFullScreen() && m_mustAdjust) {
        layout()->activate(); // gives the bars their room
        adjustWindowSize();
    }
}

void ImageWindowController::closeEvent(QCloseEvent *event)
{
    if (!isFullScreen())
        m_savedFrame.set(saveGeometry());
    KXViewerWindowController::closeEvent(event);
}

// ---- The window's size

void ImageWindowController::firstShow()
{
    if (!keepsFrame() || !restoreGeometry(m_savedFrame())) {
        const qsizetype others = s_viewers.size() - 1;
        if (others > 0)
            move(s_viewers[others - 1]->pos() + cascadeStep);
        fitWindowToImage();
    }
    const auto &display = DisplayPrefs::sharedPrefs();
    m_mustAdjust = display.defaultFullscreenPreview() && !keepsFrame();
    updateWindowTitle();
    if (display.defaultFullscreenPreview())
        toggleFullScreen();
    else if (display.maximizeImageWindow())
        setWindowState(Qt::WindowMaximized);
    show();
    if (display.updateRecentItemsMenu())
        Workspace::addToRecentFiles(m_list->currentImage()->path());
}

bool ImageWindowController::event(QEvent *event)
{
    // The desktop's frame around the window takes room as well, which nobody knew before.
    if (event->type() == QEvent::WindowActivate && !isFullScreen()) {
        const QMargins margins = windowHandle()->frameMargins();
        if (std::exchange(s_margins, margins) != margins && !keepsFrame())
            adjustWindowSize();
    }
    return KXViewerWindowController::event(event);
}

// After the image has changed. In full screen, that waits for the window.
void ImageWindowController::adjustWindowSize()
{
    m_mustAdjust = isFullScreen();
    if (DisplayPrefs::sharedPrefs().resizeWindowToImageSize())
        fitWindowToImage();
}

// Points, at actual size.
QSize ImageWindowController::pictureSize() const
{
    const IVImageDrawable *drawable = m_canvas->drawable();
    const auto &image = m_scheduledImage ? m_scheduledImage : this->image();
    const QSize size = drawable ? drawable->size() : image ? image->size() : QSize();
    return DisplayPrefs::sharedPrefs().usingDisplayResolution() ? size / devicePixelRatioF() : size;
}

// What surrounds the canvas.
QSize ImageWindowController::barSize() const
{
    if (isVisible())
        return size() - m_canvas->size();
    const int menuHeight = menuBar()->actions().isEmpty() ? 0 : menuBar()->sizeHint().height();
    return {0, m_toolbar->sizeHint().height() + menuHeight};
}

QRect ImageWindowController::availableSpace() const
{
    const QScreen *screen =
        isVisible() ? this->screen() : DisplayPrefs::sharedPrefs().selectedPreviewScreen();
    return screen->availableGeometry().marginsRemoved(s_margins);
}

void ImageWindowController::fitWindowToImage()
{
    const QSize picture = pictureSize();
    const QSize room = availableSpace().size() - barSize();
    if (picture.isEmpty()) {
        if (!isVisible())
            fitWindow(usualCanvas);
        return;
    }
    if (m_zoom.mode() == Mode::Scale)
        fitWindow(m_canvas->sizeWithBars(picture * m_zoom.scaleFactor(), room));
    else if (m_zoom.mode() == Mode::FillScreen)
        fitWindow(room);
    else
        fitWindow(picture.boundedTo(picture.scaled(room, Qt::KeepAspectRatio)));
}

void ImageWindowController::fitWindowToZoom()
{
    if (!DisplayPrefs::sharedPrefs().resizeWindowToImageZoom())
        return;
    const QSize fitted = pictureSize().scaled(m_canvas->size(), Qt::KeepAspectRatio);
    if (m_zoom.mode() == Mode::FitScreen)
        fitWindow(fitted);
    else if (m_zoom.mode() == Mode::Fit)
        fitWindow(fitted.boundedTo(pictureSize()));
    else
        fitWindowToImage();
}

void ImageWindowController::fitWindow(QSize canvas)
{
    if (canvas.isEmpty() || isFullScreen() || isMaximized())
        return;
    const QRect space = availableSpace();
    QRect frame(pos() + QPoint(s_margins.left(), s_margins.top()),
        (canvas + barSize())
            .expandedTo(smallestWindow)
            .expandedTo({m_toolbar->sizeHint().width(), 0}) // with all its buttons
            .boundedTo(space.size()));
    if (DisplayPrefs::sharedPrefs().centerWindowFrame())
        frame.moveCenter(space.center());
    frame.moveLeft(std::clamp(frame.left(), space.left(), space.right() + 1 - frame.width()));
    frame.moveTop(std::clamp(frame.top(), space.top(), space.bottom() + 1 - frame.height()));
    if (!isVisible() || !DisplayPrefs::sharedPrefs().animateWindowFrame()) {
        setGeometry(frame);
        return;
    }
    auto *animation = new QPropertyAnimation(this, "geometry", this);
    animation->setEndValue(frame);
    animation->start(QAbstractAnimation::DeleteWhenStopped);
}
