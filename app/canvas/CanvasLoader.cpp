#include "CanvasLoader.h"

#include "BrowserPrefs.h"
#include "IVLoadingView.h"
#include "IVObjectsController.h"
#include "ImageNews.h"
#include "ImageViewCanvas.h"
#include "isGone.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

// A picture that takes longer is shown as far as it has arrived.
constexpr std::chrono::milliseconds visiblePatience{1500};
// The same for a window that waits with appearing, since nobody knows how large it shall be.
constexpr std::chrono::milliseconds hiddenPatience{400};

// Steps that follow each other sooner outrun a single decoder.
constexpr qint64 hurriedStep = 700; // milliseconds

bool isDamaged(const IVImage &image)
{
    return image.state() == IVImage::State::Failed;
}

// An animation tells its length at its end. Of a document, the first page is there long before the others.
bool hasFramesToCome(const Picture &picture)
{
    return !picture.isComplete() && (picture.animates() || picture.lacksFrames());
}

} // namespace

CanvasLoader::CanvasLoader(ImageViewCanvas &canvas, QObject *parent)
    : QObject(parent)
    , m_canvas(canvas)
    , m_loadingView(new IVLoadingView(&canvas))
{
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &CanvasLoader::startProgressiveDisplay);
    connect(&ImageManager::shared(), &ImageManager::loading, this, &CanvasLoader::showWhatArrived);
    connect(&ImageManager::shared(), &ImageManager::loaded, this, &CanvasLoader::imageLoaded);
    connect(&ImageManager::shared(), &ImageManager::failed, this, &CanvasLoader::imageFailed);
    // No list tells of a picture that was saved over itself through a link.
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, [this](const QSet<KXFSRef> &files) {
        const auto shown = m_canvas.image();
        if (shown && files.contains(shown->fsRef()) && !m_scheduledImage
            && shown->state() == IVImage::State::Unloaded)
            viewImage(shown);
    });
    setLoopSetting(DisplayPrefs::sharedPrefs().loopImages);
}

IVObjectsController *CanvasLoader::exchangeList(IVObjectsController *list)
{
    IVObjectsController *before = std::exchange(m_list, list);
    if (before)
        before->disconnect(this);
    m_list->setParent(this);
    connect(m_list, &IVObjectsController::selectionDidChange, this, &CanvasLoader::selectionDidChange);
    connect(m_list, &IVObjectsController::imagesChanged, this, &CanvasLoader::imagesChanged);
    connect(m_list, &IVObjectsController::neighboursChanged, this, &CanvasLoader::loadNeighbours);
    applyLoop();
    Q_EMIT listChanged();
    return before;
}

void CanvasLoader::setLoopSetting(const Setting<bool> &setting)
{
    if (m_loop)
        m_loop->disconnect(this);
    m_loop = &setting;
    connect(m_loop, &SettingBase::changed, this, &CanvasLoader::applyLoop);
    applyLoop();
}

void CanvasLoader::applyLoop()
{
    if (m_list)
        m_list->setLoop((*m_loop)());
}

void CanvasLoader::stop()
{
    m_patience.stop();
    ImageManager::shared().disconnect(this);
    ImageNews::shared().disconnect(this);
    m_list->disconnect(this);
}

// ---- Loading

void CanvasLoader::viewImage(const std::shared_ptr<IVImage> &image)
{
    m_scheduledImage = image;
    m_loads[image] = ImageManager::shared().loadImage(image);
    m_list->setCurrentImage(image); // loads its neighbours after it
    Q_EMIT imageWanted(image);
    switch (image->state()) {
    case IVImage::State::Loaded:
        imageLoaded(image);
        break;
    case IVImage::State::Failed:
        imageFailed(image);
        break;
    default:
        m_patience.start(m_canvas.isVisible() ? visiblePatience : hiddenPatience);
    }
}

void CanvasLoader::notePace()
{
    const auto current = m_list->currentImage();
    const auto before = std::exchange(m_reached, current);
    if (before == current)
        return;
    const bool isSoon = m_lastStep.isValid() && m_lastStep.elapsed() < hurriedStep;
    m_lastStep.start();
    m_hurry = 0;
    for (const int direction : {-1, 1}) {
        if (isSoon && before && current && current == m_list->neighbourOf(before, direction))
            m_hurry = direction;
    }
}

// Pictures that are still wanted stay loaded, all others are let go.
void CanvasLoader::loadNeighbours()
{
    notePace();
    const auto current = m_list->currentImage();
    if (!current) // the list is new
        return;
    ImageManager &manager = ImageManager::shared();
    decltype(m_loads) loads;
    const auto load = [&](const std::shared_ptr<IVImage> &image, auto request) {
        if (!image || loads.contains(image))
            return;
        const auto known = m_loads.find(image);
        loads[image] = known != m_loads.end() ? known->second : (manager.*request)(image);
    };
    load(current, &ImageManager::loadImage);
    for (int steps = m_hurry ? manager.roomAhead() : 0; steps > 0; --steps) {
        const auto image = m_list->neighbourOf(current, steps * m_hurry);
        if (image && !isDamaged(*image))
            loads[image] = manager.loadImageAhead(image);
    }
    // What is asked for last comes first, and most people go forward.
    load(m_list->neighbourOf(current, -1), &ImageManager::preloadImage);
    load(m_list->neighbourOf(current, 1), &ImageManager::preloadImage);
    m_loads.swap(loads);
}

const std::shared_ptr<IVImage> &CanvasLoader::visibleImage() const
{
    return m_canvas.image() ? m_canvas.image() : m_scheduledImage;
}

std::shared_ptr<IVImage> CanvasLoader::imageFor(const QWidget &panel) const
{
    return panel.isAncestorOf(panel.window()->focusWidget()) ? m_list->currentImage() : m_canvas.image();
}

bool CanvasLoader::isBehind() const
{
    return m_canvas.image() != m_list->currentImage();
}

void CanvasLoader::imageLoaded(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    m_scheduledImage.reset();
    m_patience.stop();
    m_loadingView->hide();
    m_canvas.setImage(image);
}

void CanvasLoader::imageFailed(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    const bool isPassed = m_passesDamaged || BrowserPrefs::sharedPrefs().hideUnknownImages();
    auto other = isPassed ? nearest(image, m_direction, isDamaged) : nullptr;
    if (!other && m_passesDamaged)
        other = nearest(image, -m_direction, isDamaged);
    if (other)
        viewImage(other);
    else
        imageLoaded(image);
}

void CanvasLoader::startProgressiveDisplay()
{
    if (m_canvas.isVisible()) {
        m_loadingView->show();
    } else {
        Q_EMIT keptWaiting();
        m_patience.start(visiblePatience);
    }
    showWhatArrived(m_scheduledImage);
}

void CanvasLoader::showWhatArrived(const std::shared_ptr<IVImage> &image)
{
    const bool isDue = image == m_scheduledImage && (m_loadingView->isVisible() || !m_canvas.image());
    const auto picture = image->picture();
    if (isDue && m_canvas.isVisible() && image != m_canvas.image() && picture
        && picture->numberOfFrames() > 0)
        m_canvas.setImage(image);
}

// The browser chose another image, or the neighbour takes the place of one that is gone.
void CanvasLoader::selectionDidChange()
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

void CanvasLoader::imagesChanged(const ImageList &, const ImageList &updated, const ImageList &removed)
{
    const auto shown = m_canvas.image();
    if (!shown)
        return;
    const auto isShown = [&](const auto &other) { return other->isEqualToLinkedImage(*shown); };
    // A filter may empty the list as well, and so may hiding what is damaged. No path tells of a camera's.
    const auto lists = [&](const auto &directory) { return directory->images().contains(shown); };
    const auto hasGone = [&] {
        if (!shown->isOnDisk())
            return std::ranges::none_of(m_list->directories(), lists);
        return isGone(*shown) || !shown->fsRef().isValid(); // nobody tells of files whose volume goes
    };
    if (!removed.isEmpty() && m_list->numberOfVisibleImages() == 0 && hasGone()) {
        Q_EMIT emptied();
        return;
    }
    const auto changed = std::ranges::find_if(updated, isShown);
    if (changed == updated.end())
        return;
    // What was opened before its folder was read is no image of the list, which has told only its own. One
    // that couldn't be read may be whole by now: some programs empty a file before they write it.
    if (*changed != shown && (shown->isOutdated() || isDamaged(*shown)))
        shown->contentChanged();
    if (!m_scheduledImage && shown->state() == IVImage::State::Unloaded)
        viewImage(shown);
}

// ---- Stepping

bool CanvasLoader::canStep(int steps) const
{
    return m_list && m_list->neighbourOf(m_list->currentImage(), steps);
}

void CanvasLoader::step(int steps)
{
    m_direction = steps > 0 ? 1 : -1;
    if (const auto image = m_list->neighbourOf(m_list->currentImage(), steps))
        viewImage(image);
}

void CanvasLoader::stepFrameOrImage(int direction)
{
    IVImageDrawable *drawable = m_canvas.drawable();
    const int frame = drawable ? drawable->frame() + direction : -1;
    if (drawable && frame >= drawable->numberOfFrames() && hasFramesToCome(*drawable->picture()))
        return; // whoever is faster than the disk doesn't mean the next image
    if (frame < 0 || frame >= drawable->numberOfFrames()) {
        step(direction);
        return;
    }
    drawable->setAnimating(false);
    drawable->setFrame(frame);
}

void CanvasLoader::leaveIfGone(const std::shared_ptr<IVImage> &image)
{
    if (m_list->currentImage() != image || !isGone(*image))
        return;
    for (const int direction : {1, -1}) {
        if (const auto neighbour = nearest(image, direction, isGone)) {
            viewImage(neighbour);
            return;
        }
    }
    Q_EMIT emptied();
}

// The list takes a moment to drop images that have failed or gone.
std::shared_ptr<IVImage> CanvasLoader::nearest(
    const std::shared_ptr<IVImage> &image, int direction, bool (*isPassed)(const IVImage &)) const
{
    for (int steps = 1; steps <= m_list->numberOfVisibleImages(); ++steps) {
        const auto other = m_list->neighbourOf(image, steps * direction);
        if (!other || !isPassed(*other))
            return other;
    }
    return nullptr;
}
