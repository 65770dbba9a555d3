#pragma once

#include "RAOperationQueue.h"
#include "RenderImage.h"

#include <compare>
#include <functional>
#include <map>
#include <memory>

#include <QCache>
#include <QElapsedTimer>
#include <QImage>
#include <QRegion>

class QPainter;

// What the tiles of all views share: the memory and the workers.
struct TileStore {
    struct Key {
        uint64_t sheet;
        int column;
        int row;
        auto operator<=>(const Key &) const = default;
        friend size_t qHash(const Key &key, size_t seed)
        {
            return qHashMulti(seed, key.sheet, key.column, key.row);
        }
    };

    QCache<Key, QImage> images{256 * 1024}; // kilobytes; the least recently painted go first
    RAOperationQueue queue;
};

// One picture in one view, drawn in tiles by workers. Painting never waits: it shows what is there, if need
// be from another scale or an older look, and queues what is missing. The frame in work is finished before
// the newest look starts, so that a slider that moves always shows something. Main thread only.
class PictureTiles : public std::enable_shared_from_this<PictureTiles> {
public:
    // How the picture looks now, at a scale.
    using Recipe = std::function<RenderImage(double scale)>;

    // "ready" is called when there is more to paint.
    PictureTiles(std::shared_ptr<TileStore> store, Recipe recipe, std::function<void()> ready);
    ~PictureTiles();
    PictureTiles(const PictureTiles &) = delete;
    PictureTiles &operator=(const PictureTiles &) = delete;

    // The placement of the whole picture and its visible part, in the painter's pixels. Above the largest
    // scale the picture's own pixels are painted enlarged.
    void paint(
        QPainter &painter, const QRect &placement, const QRect &visible, double scale, double largestScale);
    // The last painting had every tile, at its own scale and in the newest look.
    bool isSharp() const { return m_isSharp; }
    // It left a part blank for good, which can't be drawn.
    bool hasFailed() const { return m_hasFailed; }
    // The same recipe gives other pixels now.
    void contentChanged() { ++m_content; }

private:
    struct Sheet;
    using SheetPtr = std::shared_ptr<const Sheet>;
    struct Job {
        SheetPtr sheet;
        std::stop_source operation;
        bool isUrgent; // the tile is visible
    };

    SheetPtr findSheet(SheetPtr made) const;
    SheetPtr scaledSheet(const Sheet &sheet, double scale) const;
    void paintSheet(QPainter &painter, const Sheet &sheet, const QRect &placement, QRegion &missing) const;
    bool canMix() const;

    void work();
    void showNext();
    SheetPtr nextSheet() const;
    void drawAhead();
    bool queueTiles(const SheetPtr &sheet, const QRectF &part, bool isUrgent);
    void queueTile(const SheetPtr &sheet, const TileStore::Key &key, bool isUrgent);
    void add(const TileStore::Key &key, const QImage &tile);
    void cancel();
    bool isDrawing() const;

    const std::shared_ptr<TileStore> m_store;
    const Recipe m_recipe;
    const std::function<void()> m_ready;
    int m_content = 0;

    // What the last painting asked for.
    SheetPtr m_wanted;
    QRectF m_visible; // the part of the picture, from 0 to 1
    bool m_isSharp = false;
    bool m_hasFailed = false;

    SheetPtr m_front; // the last one that was complete, or as far as it can be drawn
    SheetPtr m_next; // in work
    SheetPtr m_overview; // the whole picture, small, for what scrolls into view

    std::map<TileStore::Key, Job> m_jobs;
    QElapsedTimer m_clock;
    qint64 m_lastDuration = 0; // milliseconds that the last frame took at its full size
};
