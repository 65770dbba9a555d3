#include "BrowserMainView.h"

#include "BrowserPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "IVImageCollectionController.h"
#include "IVSplitView.h"
#include "IconThumbnailView.h"
#include "KXProgressIndicator.h"
#include "KXView.h"
#include "ListThumbnailView.h"
#include "ThumbnailManager.h"
#include "ThumbnailViewOptionsWindowController.h"
#include "text.h"
#include "theme.h"

#include <QGridLayout>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>

namespace {

constexpr double thumbnailStep = 25; // of the slider

// Sizes of the panes are kept under these names.
constexpr const char *splitNames[] = {"BrowserMain", "BrowserMainSV", "BrowserMainLV"};

ThumbnailView *makeThumbnails(BrowserMainView::Mode mode)
{
    if (mode == BrowserMainView::List)
        return new ListThumbnailView;
    return new IconThumbnailView(
        mode == BrowserMainView::Strip ? IconLayout::HorizontalStrip : IconLayout::Grid);
}

} // namespace

BrowserMainView::BrowserMainView(
    IVObjectsController &images, std::function<void(ThumbnailView &)> prepareThumbnails)
    : m_images(images)
    , m_prepareThumbnails(std::move(prepareThumbnails))
    , m_mode(Mode(std::min<int>(BrowserPrefs::sharedPrefs().thumbnailViewNumber(), List)))
    , m_imagePane(new IVImageCollectionController(this))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(makeStatusBar());
    addCommands();
    showThumbnails();

    connect(&images, &IVObjectsController::imagesChanged, this, &BrowserMainView::imagesChanged);
    connect(&images, &IVObjectsController::orderChanged, this, &BrowserMainView::imagesChanged);
    connect(&images, &IVObjectsController::scanStateChanged, this, &BrowserMainView::imagesChanged);
    connect(
        &ThumbnailManager::shared(), &ThumbnailManager::busyChanged, this, &BrowserMainView::updateStatusBar);
    connect(&images, &IVObjectsController::selectionDidChange, this, [this] {
        updateStatusBar();
        updateImagePane();
    });
    connect(m_imagePane, &IVImageCollectionController::didSelectImage, this,
        [&images](const std::shared_ptr<IVImage> &image) { images.selectImages({image}, false); });
    connect(&m_imagePane->zoomController(), &ZoomController::currentScaleFactorChanged, this,
        &BrowserMainView::updateSlider);
}

// ---- View modes

void BrowserMainView::setMode(Mode mode)
{
    if (mode == m_mode)
        return;
    m_mode = mode;
    BrowserPrefs::sharedPrefs().thumbnailViewNumber.set(mode);
    const bool hasFocus = m_thumbnails->widget()->hasFocus();
    showThumbnails();
    if (hasFocus)
        m_thumbnails->widget()->setFocus();
}

void BrowserMainView::showThumbnails()
{
    const bool isStrip = m_mode == Strip;
    m_thumbnails = makeThumbnails(m_mode);
    m_prepareThumbnails(*m_thumbnails);

    m_message = new QLabel;
    m_message->setAttribute(Qt::WA_TransparentForMouseEvents);
    auto *host = new QWidget;
    auto *layers = new QGridLayout(host);
    layers->setContentsMargins({});
    layers->addWidget(m_thumbnails->widget(), 0, 0);
    layers->addWidget(m_message, 0, 0, Qt::AlignCenter);

    // A strip keeps its height in a taller window, a grid gives its room to the image only when asked.
    auto *splitView = new IVSplitView(Qt::Vertical);
    splitView->addItem(
        {.identifier = "browser", .view = host, .minimum = 80, .preferred = 130, .isMain = !isStrip});
    splitView->addItem(
        {.identifier = "viewer", .view = m_imagePane, .minimum = 150, .preferred = 400, .isMain = isStrip});
    delete std::exchange(m_splitView, splitView);
    static_cast<QVBoxLayout *>(layout())->insertWidget(0, splitView, 1);
    if (!splitView->setAutosaveName(splitNames[m_mode]))
        splitView->setCollapsed("viewer", true);
    connect(splitView, &IVSplitView::collapsedChanged, this, [this] {
        updateImagePane();
        updateSlider();
    });

    m_thumbnails->setObjectsController(&m_images);
    m_thumbnails->setThumbnailSize(sizeSetting()());
    m_thumbnails->scrollSelectedImagesToVisible();
    imagesChanged();
    updateImagePane();
    updateSlider();
}

bool BrowserMainView::isViewerShown() const
{
    return !m_splitView->isCollapsed(m_imagePane);
}

void BrowserMainView::addCommands()
{
    const auto addMode = [this](const QString &name, Mode mode) {
        addCommand(name, [=, this] { setMode(mode); }).checked = [=, this] { return m_mode == mode; };
    };
    addMode("selectIconView", Icons);
    addMode("selectStripView", Strip);
    addMode("selectListView", List);
    addCommand("showThumbnailOptions", [this] { showThumbnailOptions(); });

    addCommand(
        "switchBrowserImageViewer", [this] { m_splitView->setCollapsed("viewer", isViewerShown()); },
        [this] { return m_mode != Strip; })
        .title = [this] { return isViewerShown() ? text("Hide Viewer") : text("Show Viewer"); };

    // The keys that zoom an image change the thumbnails while none is shown.
    const auto addZoom = [this](const QString &name, int steps) {
        addCommand(name, [=, this] {
            if (isViewerShown())
                m_imagePane->zoomController().zoomBy(steps);
            else
                zoomThumbnails(steps * thumbnailStep);
        });
    };
    addZoom("zoomIn", 1);
    addZoom("zoomOut", -1);
}

void BrowserMainView::showThumbnailOptions()
{
    if (!m_thumbnailOptions)
        m_thumbnailOptions = new ThumbnailViewOptionsWindowController(this);
    using Options = ThumbnailViewOptionsWindowController;
    m_thumbnailOptions->selectView(m_mode == List ? Options::List : Options::Icons);
    m_thumbnailOptions->show();
    m_thumbnailOptions->activateWindow();
}

void BrowserMainView::updateImagePane()
{
    m_imagePane->setImages(isViewerShown() ? m_images.selectedImages() : ImageList());
    m_imagePane->selectImage(m_images.selectedImage());
}

// ---- Status line

QWidget *BrowserMainView::makeStatusBar()
{
    auto *bar = new KXView(Qt::TopEdge);
    auto *row = new QHBoxLayout(bar);
    row->setContentsMargins(look::margin, 3, look::margin, 2);
    m_statusField = new QLabel;
    m_statusField->setFont(smallFont());
    m_progressIndicator = new KXProgressIndicator;
    m_progressIndicator->setFixedSize(14, 14);
    m_progressIndicator->startAnimation(); // while it is visible
    m_slider = new QSlider(Qt::Horizontal);
    m_slider->setRange(0, 100);
    m_slider->setFixedWidth(130);
    m_slider->setFocusPolicy(Qt::NoFocus);
    connect(m_slider, &QSlider::valueChanged, this, &BrowserMainView::sliderMoved);
    row->addWidget(m_statusField);
    row->addWidget(m_progressIndicator);
    row->addStretch();
    row->addWidget(m_slider);
    return bar;
}

void BrowserMainView::imagesChanged()
{
    updateStatusBar();
    if (m_mode == Strip && !m_images.selectedImage() && m_images.numberOfVisibleImages() > 0)
        m_images.selectImages({m_images.imageAtIndex(0)});
    const QString message = this->message();
    m_message->setText(message);
    m_message->setVisible(!message.isEmpty());
    QPalette colors;
    colors.setColor(QPalette::WindowText, FontsAndColorsPrefs::sharedPrefs().thumbnailNameColor());
    m_message->setPalette(colors);
}

void BrowserMainView::updateStatusBar()
{
    const int count = m_images.numberOfVisibleImages();
    m_statusField->setText(text(count == 1 ? "%1 file, %2 selected" : "%1 files, %2 selected",
        {QString::number(count), QString::number(m_images.selectedImages().size())}));
    m_progressIndicator->setVisible(isReading() || ThumbnailManager::shared().isBusy());
}

bool BrowserMainView::isReading() const
{
    return std::ranges::any_of(m_images.directories(), [](const auto &directory) {
        return directory->state() == FolderState::Unread || directory->state() == FolderState::Reading;
    });
}

// Why there is nothing to see.
QString BrowserMainView::message() const
{
    const auto &directories = m_images.directories();
    if (m_images.numberOfVisibleImages() > 0 || isReading())
        return {};
    const auto is = [&](FolderState state) {
        return std::ranges::any_of(
            directories, [=](const auto &directory) { return directory->state() == state; });
    };
    if (is(FolderState::Gone))
        return text("This folder is no longer there.");
    if (is(FolderState::Unreadable))
        return text("This folder can't be read.");
    const bool hasImages = std::ranges::any_of(
        directories, [](const auto &directory) { return !directory->images().isEmpty(); });
    return hasImages ? text("No images match the search.") : text("No images in this folder.");
}

// ---- Sizes

// It zooms the image beside a strip, whose thumbnails are as large as the strip allows.
void BrowserMainView::updateSlider()
{
    const QSignalBlocker blocker(m_slider);
    m_slider->setValue(int(m_mode == Strip ? m_imagePane->zoomController().zoomValue() : sizeSetting()()));
}

void BrowserMainView::sliderMoved(int value)
{
    if (m_mode == Strip)
        m_imagePane->zoomController().setZoomValue(value);
    else
        zoomThumbnails(value - sizeSetting()());
}

void BrowserMainView::zoomBy(int steps, QPointF point)
{
    if (isViewerShown() && m_imagePane->rect().contains(m_imagePane->mapFromGlobal(point.toPoint())))
        m_imagePane->zoomBy(steps, point);
    else if (m_mode != Strip)
        zoomThumbnails(steps * thumbnailStep);
}

// The thumbnails leave it what isn't for scrolling.
void BrowserMainView::wheelEvent(QWheelEvent *event)
{
    if (event->modifiers() & Qt::ControlModifier)
        zoomBy(m_wheel.add(*event), event->globalPosition());
}

Setting<double> &BrowserMainView::sizeSetting() const
{
    BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    return m_mode == List ? prefs.thumbnailListViewSize : prefs.thumbnailSize;
}

void BrowserMainView::zoomThumbnails(double difference)
{
    Setting<double> &size = sizeSetting();
    size.set(std::clamp(size() + difference, 0.0, 100.0));
    m_thumbnails->setThumbnailSize(size());
    updateSlider();
}
