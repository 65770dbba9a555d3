/*
 * Keeps the thumbnails of one view at the size it draws them, and tells ThumbnailManager which
 * ones are needed. The view calls setWanted when what is in sight changes, then reads sizes and
 * pixmaps, which come from a cache that is filled from the manager on a miss. When the manager
 * reports a thumbnail or a failure, changed tells the view to draw that image again. Two timers
 * work beside this: one resumes the demand after a burst of file moves, the other turns the
 * spinners of images that are late.
 */
#include "ShownThumbnails.h"

#include "IVDirectoryRoot.h"
#include "KXProgressIndicator.h"
#include "ThumbnailManager.h"

namespace {

// So many moves, none long after the other, are more than somebody makes by hand.
constexpr int manyMoves = 50;
constexpr std::chrono::milliseconds calm{500};

constexpr qint64 longestWait = 2000; // milliseconds without a spinner

// As many points as the picture has pixels. A thumbnail that fills its box stands for a larger one.
QSize sizeInCell(const IVImage &image, const QSize &thumbnail, const QSize &box)
{
    // In a box of 256 x 256, a thumbnail of 256 x 192 touches the edge and becomes 10000 x 7500,
    // so it counts as large whatever the image's size. One of 160 x 120 from an image of 4000 x
    // 3000 becomes 4000 x 3000. One as large as its image stays as it is.
    constexpr int large = 10'000;
    const bool isReduced = thumbnail.width() >= box.width() || thumbnail.height() >= box.height();
    const QSize whole = image.size();
    const int side = isReduced ? large : std::max(whole.width(), whole.height());
    return side > std::max(thumbnail.width(), thumbnail.height())
        ? thumbnail.scaled(side, side, Qt::KeepAspectRatio)
        : thumbnail;
}

} // namespace

ShownThumbnails::ShownThumbnails(QObject *parent)
    : QObject(parent)
{
    ThumbnailManager &manager = ThumbnailManager::shared();
    connect(&manager, &ThumbnailManager::available, this, &ShownThumbnails::available);
    connect(&manager, &ThumbnailManager::failed, this, [this](const std::shared_ptr<IVImage> &image) {
        // Registered and no longer waited for before the signal, so a view that draws at once
        // finds the failure and no spinner.
        IVDirectoryRoot::sharedRoot().registerFailedImages({image});
        m_waiting.remove(image->fsRef());
        Q_EMIT changed(image);
    });

    m_calm.setSingleShot(true);
    m_calm.setInterval(calm);
    connect(&m_calm, &QTimer::timeout, this, [this] {
        m_moves = 0;
        demand();
    });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this, &ShownThumbnails::fileMoved);
    m_clock.start();
    // One full turn takes about a second.
    m_spinning.setInterval(1000 / KXProgressIndicator::fins);
    connect(&m_spinning, &QTimer::timeout, this, &ShownThumbnails::turnSpinners);
}

void ShownThumbnails::setWanted(const ImageList &visible, const ImageList &next, QSize box)
{
    // Set before demand() and thumbnail(), which both work with this box.
    m_box = box;
    m_visible = visible;
    m_next = next;
    // The first image's folder stands for all that are in sight.
    m_folder = visible.isEmpty() ? std::filesystem::path() : visible.first()->path().parent_path();
    demand();

    // An image that was waiting already keeps its start time, so scrolling doesn't put off its
    // spinner; a new one starts now. Images out of sight are dropped.
    const auto waited = std::exchange(m_waiting, {});
    for (const auto &image : visible) {
        if (!thumbnail(image) && !hasFailed(image))
            m_waiting.insert(image->fsRef(), waited.value(image->fsRef(), m_clock.elapsed()));
    }
    if (m_waiting.isEmpty())
        m_spinning.stop();
    else if (!m_spinning.isActive())
        m_spinning.start();
}

void ShownThumbnails::demand()
{
    // An empty list withdraws this view's demand for as long as the burst lasts, also when
    // setWanted is called meanwhile.
    ThumbnailManager::shared().setWanted(this, m_moves > manyMoves ? ImageList() : m_visible + m_next, m_box);
}

// While a task empties a folder or fills it, what is in sight is gone before anybody sees it. To read from
// such a folder is slow, and holds up the task.
void ShownThumbnails::fileMoved(const std::filesystem::path &from, const std::filesystem::path &to)
{
    if (from.parent_path() != m_folder && to.parent_path() != m_folder)
        return;
    // Starts the time over with each move, so calm comes 500 ms after the last one.
    m_calm.start();
    // Equality makes the 51st move withdraw the demand once, not again with each later move.
    if (++m_moves == manyMoves + 1)
        demand();
}

QSize ShownThumbnails::sizeOf(const std::shared_ptr<IVImage> &image)
{
    const Thumbnail *found = thumbnail(image);
    return found ? found->size : QSize();
}

QPixmap ShownThumbnails::pixmap(const std::shared_ptr<IVImage> &image, QSize size, bool isDraft)
{
    const Thumbnail *found = thumbnail(image);
    if (!found || found->pixmap.size() == size || isDraft)
        return found ? found->pixmap : QPixmap();
    // Scaled from the manager's pixmap, as the cached one may have been reduced for an earlier
    // size. Without it, the cached one serves at the wrong size.
    const QPixmap whole = ThumbnailManager::shared().thumbnail(image, m_box);
    if (whole.isNull())
        return found->pixmap;
    const QPixmap scaled = whole.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // The insertion deletes the old entry, so found must not be used after this.
    m_thumbnails.insert(image->fsRef(), new Thumbnail{found->size, scaled}, kilobytes(scaled.size()));
    return scaled;
}

ShownThumbnails::Thumbnail *ShownThumbnails::thumbnail(const std::shared_ptr<IVImage> &image)
{
    if (Thumbnail *known = m_thumbnails.object(image->fsRef()))
        return known;
    const QPixmap whole = ThumbnailManager::shared().thumbnail(image, m_box);
    if (whole.isNull())
        return nullptr;
    m_thumbnails.insert(image->fsRef(), new Thumbnail{sizeInCell(*image, whole.size(), m_box), whole},
        kilobytes(whole.size()));
    // Looked up again because QCache deletes at once an object that costs more than the whole
    // cache; the result is then null. The cache owns the entry, and a later insertion may delete
    // it.
    return m_thumbnails.object(image->fsRef());
}

bool ShownThumbnails::hasFailed(const std::shared_ptr<IVImage> &image) const
{
    return image->state() == IVImage::State::Failed
        || IVDirectoryRoot::sharedRoot().hasFailed(image->fsRef());
}

std::optional<int> ShownThumbnails::spinner(const std::shared_ptr<IVImage> &image) const
{
    const auto since = m_waiting.constFind(image->fsRef());
    // An image waiting since 1000 shows its spinner from 3000 on.
    const bool isLate = since != m_waiting.constEnd() && m_clock.elapsed() - *since >= longestWait;
    return isLate ? std::optional(m_step) : std::nullopt;
}

void ShownThumbnails::available(const std::shared_ptr<IVImage> &image)
{
    // Otherwise the cache would go on serving the older thumbnail.
    m_thumbnails.remove(image->fsRef());
    m_waiting.remove(image->fsRef());
    Q_EMIT changed(image);
}

void ShownThumbnails::turnSpinners()
{
    m_step = (m_step + 1) % KXProgressIndicator::fins;
    if (m_waiting.isEmpty())
        m_spinning.stop();
    for (const auto &image : std::as_const(m_visible)) {
        if (!spinner(image))
            continue;
        // The signal below still goes out, so that the spinner is painted over.
        if (hasFailed(image)) // somebody else has tried to load it
            m_waiting.remove(image->fsRef());
        Q_EMIT changed(image);
    }
}
