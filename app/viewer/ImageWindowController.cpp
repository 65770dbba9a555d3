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
#include "Trash.h"
#include "ViewerFullScreen.h"
#include "ViewerInput.h"
#include "ViewerSizing.h"
#include "Workspace.h"
#include "fileCommands.h"
#include "text.h"
#include "viewerToolbar.h"

#include <algorithm>
#include <chrono>

#include <QGuiApplication>
#include <QMenuBar>

using namespace std::chrono_literals;

namespace {

// A picture that takes longer is shown as far as it has arrived.
constexpr auto patience = 1500ms;
// The same for the window itself, when nobody knows how large it shall be.
constexpr auto firstPatience = 400ms;

bool isGone(const IVImage &image)
{
    return !image.fsRef().isValid() || Trash::contains(image.path());
}

bool isDamaged(const IVImage &image)
{
    return image.state() == IVImage::State::Failed;
}

} // namespace

// ---- Opening

ImageWindowController *ImageWindowController::viewerWithPath(const std::filesystem::path &path)
{
    const auto image = IVImage::imageWithPath(path);
    const auto directory = image ? IVDirectoryRoot::sharedRoot().directoryAtPath(path) : nullptr;
    if (!directory)
        return nullptr;
    ImageWindowController &viewer = viewerFor(image);
    auto *list = new IVObjectsController(&viewer);
    ImageSorting::sharedPrefs().follow(*list);
    list->setDirectories({directory});
    viewer.viewImage(image, list);
    return &viewer;
}

ImageWindowController *ImageWindowController::viewerWithImage(
    const std::shared_ptr<IVImage> &image, IVObjectsController &list)
{
    ImageWindowController &viewer = viewerFor(image);
    viewer.viewImage(image, list.createChild(&viewer));
    return &viewer;
}

ImageWindowController &ImageWindowController::viewerFor(const std::shared_ptr<IVImage> &image)
{
    // The picture loads while its window is made.
    auto request = ImageManager::shared().loadImage(image);
    const bool isNew = s_viewers.isEmpty() || !DisplayPrefs::sharedPrefs().singleWindowPreview();
    ImageWindowController &viewer = isNew ? *new ImageWindowController : *s_viewers.last();
    viewer.m_request = std::move(request);
    return viewer;
}

ImageWindowController::ImageWindowController()
    : m_canvas(new ImageViewCanvas(m_zoom, this))
    , m_loadingView(new IVLoadingView(m_canvas))
    , m_splitView(new IVSplitView)
    , m_toolbar(new ToolbarController(viewerToolbar(*this), this))
    , m_fullScreen(new ViewerFullScreen(
          *this, *m_toolbar, [this] { return new ToolbarController(viewerToolbar(*this)); }))
    , m_sizing(new ViewerSizing(*this, *m_canvas, m_zoom, [this] { return content(); }))
{
    s_viewers.append(this);
    setAttribute(Qt::WA_DeleteOnClose);
    m_splitView->addItem({.identifier = "main", .view = m_canvas, .minimum = 100, .isMain = true});
    setCentralWidget(m_splitView);
    addToolBar(m_toolbar);
    ActionRouter::sharedRouter()->fillMenuBar(*menuBar());
    addNavigation();
    addCommands();
    addInspector();
    connectCanvas();

    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &ImageWindowController::startProgressiveDisplay);
    connect(&ImageManager::shared(), &ImageManager::loading, this, &ImageWindowController::showWhatArrived);
    connect(&ImageManager::shared(), &ImageManager::loaded, this, &ImageWindowController::imageLoaded);
    connect(&ImageManager::shared(), &ImageManager::failed, this, &ImageWindowController::imageFailed);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        &ImageWindowController::updateWindowTitle);
    connect(m_fullScreen, &ViewerFullScreen::changed, this, &ImageWindowController::fullScreenChanged);
    connect(&DisplayPrefs::sharedPrefs().loopImages, &SettingBase::changed, this,
        [this] { m_list->setLoop(DisplayPrefs::sharedPrefs().loopImages()); });
}

ImageWindowController::~ImageWindowController()
{
    s_viewers.removeAll(this);
}

void ImageWindowController::connectCanvas()
{
    m_canvas->setFocus();
    m_tools.addCanvas(*m_canvas);
    connect(m_canvas, &ImageViewCanvas::imageDisplayed, this, &ImageWindowController::imageDisplayed);
    connect(m_canvas, &ImageViewCanvas::pictureResized, m_sizing, &ViewerSizing::adjustWindowSize);
    connect(m_canvas, &ImageViewCanvas::doubleClicked, this, [this] {
        if (isFullScreen())
            toggleFullScreen();
        else
            close();
    });
    m_canvas->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_canvas, &QWidget::customContextMenuRequested, this, [this](QPoint point) {
        auto *menu = new CommandMenu({}, this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        fillImageMenu(*menu);
        menu->popup(m_canvas->mapToGlobal(point));
    });
}

void ImageWindowController::addNavigation()
{
    const auto addStep = [this](const QString &name, int steps) {
        addCommand(
            name, [=, this] { step(steps); }, [=, this] { return canStep(steps); });
    };
    addStep("prevImage", -1);
    addStep("nextImage", 1);
    addStep("prevTenImage", -10);
    addStep("nextTenImage", 10);
    addCommand("moveUp", [this] { stepFrameOrImage(-1); });
    addCommand("moveDown", [this] { stepFrameOrImage(1); });
    auto *input = new ViewerInput(*this, *m_canvas);
    input->isBehind = [this] { return image() != m_list->currentImage(); };
}

void ImageWindowController::addCommands()
{
    const auto toggleAnimation = [this] { startStopAnimation(); };
    const auto animatesAs = [this](bool isAnimating) {
        const IVImageDrawable *drawable = m_canvas->drawable();
        return drawable && drawable->animates() && drawable->isAnimating() == isAnimating;
    };
    addCommand("startStopAnimation", toggleAnimation);
    addCommand("startAnimation", toggleAnimation, [=] { return animatesAs(false); });
    addCommand("stopAnimation", toggleAnimation, [=] { return animatesAs(true); });
    addCommand(
        "moveToTrash", [this] { deleteFiles(); }, [this] { return image() != nullptr; });
    addCommand("viewImageEvent", [this] { showInBrowser(); });
    addCommand("performEsc", [this] { performEsc(); });
    addCommand("closeWindow", [this] { close(); });
    Command &fullScreen = addCommand("toggleFullScreen", [this] { toggleFullScreen(); });
    fullScreen.title = [this] { return isFullScreen() ? text("Exit Fullscreen") : text("Fullscreen"); };
    m_zoom.addCommands(*this);
    m_tools.addToolCommands(*this);
    addToolbarCommands(*this, m_zoom);
}

void ImageWindowController::addInspector()
{
    m_inspector = new IVSidebarViewController("viewer");
    m_splitView->addItem(
        {.identifier = "inspector", .view = m_inspector, .minimum = 295, .maximum = 600, .preferred = 310});
    if (!m_splitView->setAutosaveName("Viewer"))
        m_splitView->setCollapsed("inspector", true);
    connect(m_splitView, &IVSplitView::collapsedChanged, m_inspector,
        &IVSidebarViewController::updateSidebarSelection, Qt::QueuedConnection);

    Command &command = addCommand(
        "switchInspector", [this] { switchInspector(); },
        [this] { return !m_fullScreen->showsPictureOnly(); });
    command.title = [this] {
        return isInspectorCollapsed() ? text("Show Inspector") : text("Hide Inspector");
    };
}

// ---- Loading

void ImageWindowController::viewImage(const std::shared_ptr<IVImage> &image, IVObjectsController *list)
{
    const bool isFirst = !m_list;
    delete std::exchange(m_list, list);
    m_list->setLoop(DisplayPrefs::sharedPrefs().loopImages());
    connect(
        m_list, &IVObjectsController::selectionDidChange, this, &ImageWindowController::selectionDidChange);
    connect(m_list, &IVObjectsController::imagesChanged, this,
        [this](const ImageList &, const ImageList &updated, const ImageList &removed) {
            imagesChanged(updated, removed);
        });
    // The image has other neighbours then.
    connect(m_list, &IVObjectsController::orderChanged, ActionRouter::sharedRouter(), &ActionRouter::update);
    viewImage(image);
    if (isVisible()) {
        raise();
        activateWindow();
    } else if (!image->size().isEmpty()) {
        firstShow();
    }
    // Only the one that the window was opened for.
    if (isFirst && DisplayPrefs::sharedPrefs().updateRecentItemsMenu())
        Workspace::addToRecentFiles(image->path());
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
    m_canvas->setImage(image);
}

void ImageWindowController::imageFailed(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    const bool isHidden = BrowserPrefs::sharedPrefs().hideUnknownImages();
    if (const auto other = isHidden ? nearest(image, m_direction, isDamaged) : nullptr)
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
    m_inspector->selectionDidChange({image()}, image());
    // Frames are counted as they load. Those of an animation pass too fast to be read.
    if (const IVImageDrawable *drawable = m_canvas->drawable()) {
        connect(drawable, &IVImageDrawable::ready, this, [this, drawable] {
            if (!drawable->isAnimating())
                updateWindowTitle();
        });
    }
    if (!isVisible())
        firstShow();
    m_sizing->adjustWindowSize();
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
    if (current && isDamaged(*current) && m_list->indexOfImage(current) < 0) {
        if (const auto next = nearest(current, m_direction, isDamaged))
            selected = next;
    }
    if (selected && current && !selected->isEqualToLinkedImage(*current))
        viewImage(selected);
}

void ImageWindowController::imagesChanged(const ImageList &updated, const ImageList &removed)
{
    ActionRouter::sharedRouter()->update();
    if (!image())
        return;
    const auto isShown = [this](const auto &other) { return other->isEqualToLinkedImage(*image()); };
    // A filter may empty the list as well, and so may hiding what is damaged.
    if (!removed.isEmpty() && m_list->numberOfVisibleImages() == 0 && isGone(*image()))
        close();
    else if (std::ranges::any_of(updated, isShown) && !m_scheduledImage
        && image()->state() == IVImage::State::Unloaded)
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

// The list takes a moment to drop images that have failed or gone.
std::shared_ptr<IVImage> ImageWindowController::nearest(
    const std::shared_ptr<IVImage> &image, int direction, bool (*isPassed)(const IVImage &)) const
{
    for (int steps = 1; steps <= m_list->numberOfVisibleImages(); ++steps) {
        const auto other = m_list->neighbourOf(image, steps * direction);
        if (!other || !isPassed(*other))
            return other;
    }
    return nullptr;
}

// Beyond the first and the last frame are the other images.
void ImageWindowController::stepFrameOrImage(int direction)
{
    IVImageDrawable *drawable = m_canvas->drawable();
    const int frame = drawable ? drawable->frame() + direction : -1;
    if (frame < 0 || frame >= drawable->numberOfFrames()) {
        step(direction);
        return;
    }
    drawable->setAnimating(false);
    drawable->setFrame(frame);
}

void ImageWindowController::swipe(QPointF distance)
{
    if (!(QGuiApplication::keyboardModifiers() & Qt::ControlModifier))
        return;
    if (std::abs(distance.x()) > std::abs(distance.y()))
        step(distance.x() > 0 ? 1 : -1);
    else
        stepFrameOrImage(distance.y() > 0 ? 1 : -1);
}

// ---- Commands

void ImageWindowController::zoomBy(int steps, QPointF point)
{
    m_zoom.zoomBy(steps, m_canvas->mapFromGlobal(point));
}

void ImageWindowController::startStopAnimation()
{
    m_canvas->startStopAnimation();
    updateWindowTitle(); // with the frame that it stopped at
}

// The list needn't hold the image, so the viewer doesn't wait to be told that it has gone.
void ImageWindowController::deleteFiles()
{
    const auto trashed = image();
    const QPointer self(this); // a question may stay open for long
    const bool isDone = fileCommands::moveToTrash({trashed->path()}, this) && isGone(*trashed);
    if (!isDone || !self || m_list->currentImage() != trashed)
        return;
    for (const int direction : {1, -1}) {
        if (const auto neighbour = nearest(trashed, direction, isGone)) {
            viewImage(neighbour);
            return;
        }
    }
    close();
}

void ImageWindowController::showInBrowser()
{
    // In this order, since the program ends with its last window.
    if (openBrowser)
        openBrowser(visibleImage());
    close();
}

void ImageWindowController::performEsc()
{
    if (m_tools.isToolActive())
        m_tools.abortTool();
    else
        close();
}

bool ImageWindowController::isInspectorCollapsed() const
{
    return m_splitView->isCollapsed(m_inspector);
}

void ImageWindowController::switchInspector()
{
    if (m_inspector->isAncestorOf(focusWidget()))
        m_canvas->setFocus();
    const int before = m_splitView->thickness("inspector");
    m_splitView->setCollapsed("inspector", !isInspectorCollapsed());
    m_sizing->widenBy(m_splitView->thickness("inspector") - before);
}

// ---- The window

void ImageWindowController::firstShow()
{
    m_sizing->place(s_viewers.value(s_viewers.indexOf(this) - 1));
    updateWindowTitle();
    if (DisplayPrefs::sharedPrefs().defaultFullscreenPreview())
        toggleFullScreen();
    show();
}

// As outside full screen, and whether the window is laid out or not.
ViewerSizing::Content ImageWindowController::content() const
{
    const IVImageDrawable *drawable = m_canvas->drawable();
    const int menuHeight = menuBar()->actions().isEmpty() ? 0 : menuBar()->sizeHint().height();
    const QSize toolbar = m_toolbar->sizeHint();
    return {
        .picture = drawable ? drawable->size() : visibleImage()->size(),
        .around = {m_splitView->thickness("inspector"), menuHeight + toolbar.height()},
        .toolbar = toolbar,
    };
}

void ImageWindowController::toggleFullScreen()
{
    m_sizing->saveFrame(); // the window may never return
    m_fullScreen->toggle();
}

void ImageWindowController::fullScreenChanged()
{
    m_inspector->setVisible(!m_fullScreen->showsPictureOnly());
    m_inspector->updateSidebarSelection();
    m_canvas->setFullscreen(isFullScreen());
    m_canvas->setFocus();
    // A screen is too large to enlarge small pictures to.
    if (isFullScreen() && m_zoom.mode() == ZoomController::Mode::FitScreen)
        m_zoom.setMode(ZoomController::Mode::Fit);
}

// The window lives a moment longer. No image may come to it now, and show it again.
void ImageWindowController::closeEvent(QCloseEvent *event)
{
    s_viewers.removeAll(this);
    m_patience.stop();
    for (const QObject *source : std::initializer_list<QObject *>{&ImageManager::shared(), m_list, m_canvas})
        source->disconnect(this);
    m_sizing->saveFrame();
    KXViewerWindowController::closeEvent(event);
}
