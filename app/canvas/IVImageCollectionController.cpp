#include "IVImageCollectionController.h"

#include "CollectionGrid.h"
#include "FontsAndColorsPrefs.h"
#include "ImageViewCanvas.h"

#include <algorithm>
#include <ranges>

#include <QMouseEvent>
#include <QPainter>

IVImageCollectionController::IVImageCollectionController(QWidget *parent)
    : KXViewController(parent)
{
    m_zoom.setMode(ZoomController::Mode::Fit);
    m_zoom.addCommands(*this);
    ImageManager &manager = ImageManager::shared();
    connect(&manager, &ImageManager::loading, this, &IVImageCollectionController::showWhatArrived);
    connect(&manager, &ImageManager::failed, this, &IVImageCollectionController::showWhatArrived);
    connect(&manager, &ImageManager::loaded, this, &IVImageCollectionController::showWhatArrived);
    connect(&FontsAndColorsPrefs::sharedPrefs().previewBgColor, &SettingBase::changed, this,
        [this] { update(); });
}

void IVImageCollectionController::setImages(const ImageList &images)
{
    m_images = images;
    if (!images.contains(m_selected))
        m_selected = images.isEmpty() ? nullptr : images.last();
    arrange();
}

void IVImageCollectionController::selectImage(const std::shared_ptr<IVImage> &image)
{
    if (image == m_selected || !m_images.contains(image))
        return;
    m_selected = image;
    arrange();
}

// The selected one takes the last cell when it would find no room.
ImageList IVImageCollectionController::shownImages(int count) const
{
    ImageList shown = m_images.first(std::min<qsizetype>(count, m_images.size()));
    if (!shown.isEmpty() && !shown.contains(m_selected))
        shown.last() = m_selected;
    return shown;
}

void IVImageCollectionController::arrange()
{
    const CollectionGrid grid(size(), int(m_images.size()));
    const ImageList shown = isShown(this) ? shownImages(grid.numberOfCells()) : ImageList();
    std::vector<Cell> before = std::exchange(m_cells, {});
    for (const auto &image : shown)
        m_cells.push_back(takeCell(before, image));
    // What is asked for last is loaded first.
    for (Cell &cell : m_cells | std::views::reverse) {
        if (!cell.canvas)
            fillCell(before, cell);
        cell.canvas->setGeometry(grid.cell(int(&cell - m_cells.data())));
        cell.canvas->show();
    }
    for (const Cell &cell : before)
        delete cell.canvas;
    for (const Cell &cell : m_cells) {
        if (cell.canvas->image() != cell.image)
            showWhatArrived(cell.image);
    }
}

IVImageCollectionController::Cell IVImageCollectionController::takeCell(
    std::vector<Cell> &cells, const std::shared_ptr<IVImage> &image)
{
    const auto known = std::ranges::find(cells, image, &Cell::image);
    if (known == cells.end())
        return {image};
    const Cell cell = *known;
    cells.erase(known);
    return cell;
}

// The canvas of an image that is gone goes on showing it until the new one is loaded.
void IVImageCollectionController::fillCell(std::vector<Cell> &others, Cell &cell)
{
    cell.request = ImageManager::shared().loadImage(cell.image);
    if (others.empty()) {
        cell.canvas = new ImageViewCanvas(m_zoom, this);
        return;
    }
    cell.canvas = others.back().canvas;
    others.pop_back();
}

const IVImageCollectionController::Cell *IVImageCollectionController::cellOf(
    const std::shared_ptr<IVImage> &image) const
{
    const auto cell = std::ranges::find(m_cells, image, &Cell::image);
    return cell != m_cells.end() ? &*cell : nullptr;
}

void IVImageCollectionController::showWhatArrived(const std::shared_ptr<IVImage> &image)
{
    const Cell *cell = cellOf(image);
    const auto picture = image->picture();
    const bool canBeDrawn = picture && picture->numberOfFrames() > 0;
    if (cell && (canBeDrawn || image->state() == IVImage::State::Failed))
        cell->canvas->setImage(image);
}

void IVImageCollectionController::zoomBy(int steps, QPointF point)
{
    const QWidget *view = childAt(mapFromGlobal(point).toPoint());
    m_zoom.zoomBy(steps, (view ? view : this)->mapFromGlobal(point));
}

void IVImageCollectionController::resizeEvent(QResizeEvent *)
{
    arrange();
}

void IVImageCollectionController::showEvent(QShowEvent *)
{
    arrange();
}

void IVImageCollectionController::hideEvent(QHideEvent *)
{
    arrange();
}

// Canvases pass on what is pressed.
void IVImageCollectionController::mousePressEvent(QMouseEvent *event)
{
    const auto cell = std::ranges::find_if(
        m_cells, [&](const Cell &cell) { return cell.canvas->geometry().contains(event->pos()); });
    if (cell == m_cells.end() || cell->image == m_selected)
        return;
    m_selected = cell->image;
    Q_EMIT didSelectImage(m_selected);
}

void IVImageCollectionController::paintEvent(QPaintEvent *event)
{
    QPainter(this).fillRect(event->rect(), FontsAndColorsPrefs::sharedPrefs().previewBgColor());
}
