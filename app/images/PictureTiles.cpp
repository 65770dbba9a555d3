#include "PictureTiles.h"

#include "CpuRenderer.h"
#include "ScreenColors.h"
#include "onMainThread.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <QPaintEngine>
#include <QPainter>

namespace {

constexpr int tileSide = 512; // device pixels
constexpr int overviewSide = 1024;
// A frame that takes longer is drawn at half size first.
constexpr qint64 fluidDuration = 40; // milliseconds

} // namespace

// The picture at one scale in one look.
struct PictureTiles::Sheet {
    Sheet(std::shared_ptr<TileStore> store, RenderImage image, int content)
        : store(std::move(store))
        , image(std::move(image))
        , size(this->image.size())
        , content(content)
    {
    }
    ~Sheet()
    {
        const QRect all = tiles(QRectF(0, 0, 1, 1));
        for (int row = 0; row <= all.bottom(); ++row) {
            for (int column = 0; column <= all.right(); ++column)
                store->images.remove({number, column, row});
        }
    }

    double scale() const { return image.geometry.scale; }

    bool looksLike(const Sheet &other) const
    {
        PictureGeometry geometry = other.image.geometry;
        geometry.scale = scale();
        return content == other.content && colors == other.colors && image.geometry == geometry
            && image.filters == other.image.filters && image.filterKind == other.image.filterKind
            && image.proofing == other.image.proofing;
    }
    bool operator==(const Sheet &other) const { return scale() == other.scale() && looksLike(other); }

    // Columns and rows of the tiles that show a part of the picture.
    QRect tiles(const QRectF &part) const
    {
        const QRect pixels = QRectF(part.x() * size.width(), part.y() * size.height(),
                                 part.width() * size.width(), part.height() * size.height())
                                 .toAlignedRect()
            & QRect(QPoint(), size);
        return {QPoint(pixels.left() / tileSide, pixels.top() / tileSide),
            QPoint(pixels.right() / tileSide, pixels.bottom() / tileSide)};
    }
    QRect tileRect(int column, int row) const
    {
        return QRect(column * tileSide, row * tileSide, tileSide, tileSide) & QRect(QPoint(), size);
    }

    const std::shared_ptr<TileStore> store;
    const RenderImage image;
    const QSize size;
    const int content;
    const IVColorSpace::Pointer colors = ScreenColors::shared().space();
    const uint64_t number = ++lastNumber;
    mutable bool hasFailed = false; // has tiles that can't be drawn

    inline static std::atomic<uint64_t> lastNumber = 0;
};

namespace {

// Null when it can't be drawn. Asking again would lead to the same.
QImage drawTile(
    const RenderImage &image, const QRect &rect, const IVColorSpace &colors, const std::stop_token &stop)
{
    // Opaque pixels are painted much quicker where the format says so.
    const bool isOpaque = image.source && !image.source->hasAlpha();
    try {
        return CpuRenderer().render(
            image, rect, colors, isOpaque ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied, stop);
    } catch (const std::exception &error) {
        qWarning("A part of a picture can't be drawn: %s", error.what());
        return {};
    }
}

// A part of a tile that is stretched over a target, with pixels as squares. Without OpenGL, QPainter steps
// through the tile by rounded fractions, which puts them several pixels beside their place at high zoom.
QImage enlarged(const QImage &tile, const QRect &target, const QRect &part)
{
    const auto source = [](int place, int length, int sourceLength) {
        return int((2 * qint64(place) + 1) * sourceLength / (2 * qint64(length)));
    };
    std::vector<int> columns;
    for (int x = part.left(); x <= part.right(); ++x)
        columns.push_back(source(x - target.left(), target.width(), tile.width()));
    QImage result(part.size(), tile.format());
    for (int y = 0; y < result.height(); ++y) {
        const int row = source(part.top() + y - target.top(), target.height(), tile.height());
        const auto *pixels = reinterpret_cast<const QRgb *>(tile.constScanLine(row));
        std::ranges::transform(columns, reinterpret_cast<QRgb *>(result.scanLine(y)),
            [pixels](int column) { return pixels[column]; });
    }
    return result;
}

} // namespace

PictureTiles::PictureTiles(std::shared_ptr<TileStore> store, Recipe recipe, std::function<void()> ready)
    : m_store(std::move(store))
    , m_recipe(std::move(recipe))
    , m_ready(std::move(ready))
{
}

PictureTiles::~PictureTiles()
{
    cancel();
}

// One that is there already keeps its tiles.
PictureTiles::SheetPtr PictureTiles::findSheet(SheetPtr made) const
{
    for (const SheetPtr &sheet : {m_front, m_next, m_overview}) {
        if (sheet && *sheet == *made)
            return sheet;
    }
    return made;
}

// The same look at another scale.
PictureTiles::SheetPtr PictureTiles::scaledSheet(const Sheet &sheet, double scale) const
{
    RenderImage image = sheet.image;
    image.source = m_recipe(scale).source;
    image.geometry.scale = scale;
    return findSheet(std::make_shared<const Sheet>(m_store, std::move(image), sheet.content));
}

void PictureTiles::paint(
    QPainter &painter, const QRect &placement, const QRect &visible, double scale, double largestScale)
{
    const QRect shown = visible & placement;
    if (shown.isEmpty())
        return;
    const QRectF offset = QRectF(shown).translated(-placement.topLeft());
    m_visible = {offset.x() / placement.width(), offset.y() / placement.height(),
        offset.width() / placement.width(), offset.height() / placement.height()};
    m_wanted =
        findSheet(std::make_shared<const Sheet>(m_store, m_recipe(std::min(scale, largestScale)), m_content));

    QRegion missing = shown;
    painter.save();
    // The last frame of an animation must look as it did, while the next one is drawn.
    const auto paintWith = [&](const Sheet &sheet) {
        const bool showsSquares = scale > largestScale && sheet.scale() == largestScale;
        painter.setRenderHint(QPainter::SmoothPixmapTransform, !showsSquares);
        paintSheet(painter, sheet, placement, missing);
    };
    if (canMix())
        paintWith(*m_wanted);
    m_isSharp = missing.isEmpty();
    for (const SheetPtr &sheet : {m_front, m_overview}) {
        if (sheet)
            paintWith(*sheet);
    }
    painter.restore();
    work();
    m_hasFailed = m_wanted->hasFailed && !missing.isEmpty() && m_jobs.empty();
}

// Tiles of the newest look come between older ones only where nobody sees the difference.
bool PictureTiles::canMix() const
{
    return !m_front || m_wanted->looksLike(*m_front);
}

void PictureTiles::paintSheet(
    QPainter &painter, const Sheet &sheet, const QRect &placement, QRegion &missing) const
{
    // Rounding may make the placement a pixel larger or smaller than the picture at that scale.
    const QSize difference = placement.size() - sheet.size;
    const bool isSmooth = painter.testRenderHint(QPainter::SmoothPixmapTransform);
    const bool isExact = isSmooth && std::abs(difference.width()) <= 1 && std::abs(difference.height()) <= 1;
    const QSize size = isExact ? sheet.size : placement.size();
    missing &= QRect(placement.topLeft(), size);
    const auto edge = [&](QPoint corner) {
        return placement.topLeft()
            + QPoint(int(std::lround(double(corner.x()) * size.width() / sheet.size.width())),
                int(std::lround(double(corner.y()) * size.height() / sheet.size.height())));
    };
    const QRect tiles = sheet.tiles(m_visible);
    for (int row = tiles.top(); row <= tiles.bottom(); ++row) {
        for (int column = tiles.left(); column <= tiles.right(); ++column) {
            const QRect rect = sheet.tileRect(column, row);
            const QRect target(edge(rect.topLeft()), edge(rect.bottomRight() + QPoint(1, 1)) - QPoint(1, 1));
            const QImage *tile = m_store->images.object({sheet.number, column, row});
            const QRegion part = missing & target; // most often a rectangle, which is painted quickest
            if (!tile || tile->isNull() || part.isEmpty())
                continue;
            painter.setClipRegion(part);
            if (isSmooth || painter.paintEngine()->type() == QPaintEngine::OpenGL2)
                painter.drawImage(target, *tile);
            else
                painter.drawImage(part.boundingRect(), enlarged(*tile, target, part.boundingRect()));
            missing -= part;
        }
    }
}

// Queues what the last painting lacked.
void PictureTiles::work()
{
    if (isDrawing() && *m_next != *m_wanted) {
        // A new look is finished first, so that something is seen of it. The same look at another scale
        // isn't.
        if (!m_front || !m_next->looksLike(*m_front))
            return;
        cancel();
    }
    if (!isDrawing()) {
        m_next = nextSheet();
        if (m_next != m_front && !m_next->hasFailed)
            cancel(); // what was drawn ahead for it
        m_clock.start();
    }
    if (queueTiles(m_next, m_visible, true))
        return;
    showNext();
    if (m_next == m_wanted)
        drawAhead();
    else
        work();
}

// What can't be drawn at this scale is seen as it was at another.
void PictureTiles::showNext()
{
    if (!m_next->hasFailed || !m_front || !m_next->looksLike(*m_front))
        m_front = m_next;
}

PictureTiles::SheetPtr PictureTiles::nextSheet() const
{
    const bool isSlow = m_lastDuration > fluidDuration;
    return isSlow && !canMix() ? scaledSheet(*m_wanted, m_wanted->scale() / 2) : m_wanted;
}

// What scrolling shows next.
void PictureTiles::drawAhead()
{
    const double margin = tileSide;
    const QRectF around = m_visible.adjusted(-margin / m_front->size.width(),
        -margin / m_front->size.height(), margin / m_front->size.width(), margin / m_front->size.height());
    queueTiles(m_front, around & QRectF(0, 0, 1, 1), false);

    if (m_overview && !m_overview->looksLike(*m_front))
        m_overview.reset();
    const double scale = m_front->image.geometry.scaleToFit({overviewSide, overviewSide}, false);
    if (m_front->scale() <= scale)
        return;
    if (!m_overview)
        m_overview = scaledSheet(*m_front, scale);
    queueTiles(m_overview, QRectF(0, 0, 1, 1), false);
}

// True when some of these tiles are missing still.
bool PictureTiles::queueTiles(const SheetPtr &sheet, const QRectF &part, bool isUrgent)
{
    bool isMissing = false;
    const QRect tiles = sheet->tiles(part);
    for (int row = tiles.top(); row <= tiles.bottom(); ++row) {
        for (int column = tiles.left(); column <= tiles.right(); ++column) {
            const TileStore::Key key{sheet->number, column, row};
            if (m_store->images.contains(key))
                continue;
            isMissing = true;
            const auto job = m_jobs.find(key);
            if (job == m_jobs.end() || (isUrgent && !job->second.isUrgent))
                queueTile(sheet, key, isUrgent);
        }
    }
    return isMissing;
}

void PictureTiles::queueTile(const SheetPtr &sheet, const TileStore::Key &key, bool isUrgent)
{
    // The sheet stays on this thread: its end touches the store.
    auto draw = [self = weak_from_this(), image = sheet->image, colors = sheet->colors,
                    rect = sheet->tileRect(key.column, key.row), key](const std::stop_token &stop) {
        const QImage tile = drawTile(image, rect, *colors, stop);
        if (stop.stop_requested())
            return;
        onMainThread([self, key, tile] {
            if (const auto tiles = self.lock())
                tiles->add(key, tile);
        });
    };
    Job &job = m_jobs[key];
    if (job.sheet)
        m_store->queue.cancelOperation(job.operation);
    job = {sheet,
        isUrgent ? m_store->queue.addHighPriorityOperation(std::move(draw))
                 : m_store->queue.addOperation(std::move(draw)),
        isUrgent};
}

void PictureTiles::add(const TileStore::Key &key, const QImage &tile)
{
    const auto found = m_jobs.find(key);
    if (found == m_jobs.end())
        return;
    const Job job = std::move(found->second);
    m_jobs.erase(found);
    m_store->images.insert(key, new QImage(tile), std::max<int>(1, int(tile.sizeInBytes() / 1024)));
    if (tile.isNull())
        job.sheet->hasFailed = true;
    if (!job.isUrgent) {
        if (m_next->hasFailed)
            m_ready(); // it may be seen in place of what failed
        return;
    }
    const bool isMixed = canMix();
    const bool isComplete = !isDrawing();
    if (isComplete) {
        showNext();
        if (m_front->scale() == m_wanted->scale())
            m_lastDuration = m_clock.elapsed();
        work();
    }
    if (isMixed || isComplete)
        m_ready();
}

void PictureTiles::cancel()
{
    for (auto &[key, job] : m_jobs)
        m_store->queue.cancelOperation(job.operation);
    m_jobs.clear();
}

bool PictureTiles::isDrawing() const
{
    return std::any_of(m_jobs.begin(), m_jobs.end(), [](const auto &job) { return job.second.isUrgent; });
}
