#include "IVImageCollectionController.h"

#include "CollectionGrid.h"
#include "ImageCell.h"
#include "text.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include <QKeyEvent>
#include <QPainter>

namespace {

// Around the selected cell, in the gap. Points.
constexpr int markWidth = 2;
constexpr int markDistance = 2;

ImageList inOrderOf(const ImageList &before, const ImageList &images)
{
    std::unordered_set<std::shared_ptr<IVImage>> waiting(images.begin(), images.end());
    ImageList ordered;
    for (const auto &image : before + images) {
        if (waiting.erase(image))
            ordered.append(image);
    }
    return ordered;
}

} // namespace

IVImageCollectionController::IVImageCollectionController(QWidget *parent)
    : KXViewController(parent)
{
    setFocusPolicy(Qt::ClickFocus);
    setAccessibleName(text("Viewer"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    m_zoom.setMode(ZoomController::Mode::Fit);
    m_zoom.addCommands(*this);
    m_tools.addToolCommands(*this);
    m_tools.addToolKeys(*this);
}

// ---- Images and their cells

void IVImageCollectionController::setImages(const ImageList &images)
{
    m_images = inOrderOf(m_images, images);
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
    // The cell of an image that is gone goes on showing it until the new one is loaded: nothing flashes.
    QList<ImageCell *> spare = m_cells;
    spare.removeIf([&](const ImageCell *cell) { return shown.contains(cell->scheduledImage()); });
    QList<ImageCell *> cells(shown.size());
    // What is asked for last is loaded first.
    for (int index = int(shown.size()) - 1; index >= 0; --index) {
        ImageCell *cell = cellOf(shown[index]);
        if (!cell)
            cell = spare.isEmpty() ? makeCell() : spare.takeLast();
        cell->setGeometry(grid.cell(index));
        cell->show();
        if (cell->scheduledImage() != shown[index])
            cell->load(shown[index]);
        cells[index] = cell;
    }
    m_cells = cells;
    qDeleteAll(spare);
    selectionChanged();
}

ImageCell *IVImageCollectionController::makeCell()
{
    auto *cell = new ImageCell(m_zoom, this);
    m_tools.addCanvas(*cell);
    return cell;
}

ImageCell *IVImageCollectionController::cellOf(const std::shared_ptr<IVImage> &image) const
{
    const auto cell = std::ranges::find(m_cells, image, &ImageCell::scheduledImage);
    return cell != m_cells.end() ? *cell : nullptr;
}

ImageCell *IVImageCollectionController::cellAt(QPoint point) const
{
    const auto cell = std::ranges::find_if(
        m_cells, [point](const ImageCell *cell) { return cell->geometry().contains(point); });
    return cell != m_cells.end() ? *cell : nullptr;
}

void IVImageCollectionController::selectionChanged()
{
    ImageCell *cell = cellOf(m_selected);
    m_tools.setMainCanvas(cell);
    if (cell)
        cell->leadZoom();
    for (ImageCell *each : std::as_const(m_cells))
        each->setPlaysMovies(each->scheduledImage() == m_selected);
    update();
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

void IVImageCollectionController::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    m_background.paint(painter, event->rect());
    const ImageCell *selected = cellOf(m_selected);
    if (!selected || m_cells.size() < 2)
        return;
    const double away = markDistance + markWidth / 2.0;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(palette().color(QPalette::Active, QPalette::Highlight), markWidth));
    painter.drawRoundedRect(QRectF(selected->geometry()).adjusted(-away, -away, away, away), away, away);
}

// ---- Pointer and keys

void IVImageCollectionController::zoomBy(int steps, QPointF point)
{
    if (ImageCell *cell = cellAt(mapFromGlobal(point).toPoint()))
        cell->zoomBy(steps, point);
    else
        m_zoom.zoomBy(steps);
}

// Cells pass on what is pressed.
void IVImageCollectionController::mousePressEvent(QMouseEvent *event)
{
    const ImageCell *cell = cellAt(event->pos());
    if (!cell || cell->scheduledImage() == m_selected)
        return;
    const auto image = cell->scheduledImage();
    m_selected = image;
    selectionChanged();
    Q_EMIT didSelectImage(image);
}

bool IVImageCollectionController::keyScroll(const QKeyEvent &event)
{
    // Another image may have been selected since the key went down.
    if (event.type() == QEvent::KeyRelease)
        return std::ranges::count_if(m_cells, [&](ImageCell *cell) { return cell->keyScroll(event); }) > 0;
    ImageCell *cell = cellOf(m_selected);
    return cell && cell->keyScroll(event);
}

void IVImageCollectionController::keyPressEvent(QKeyEvent *event)
{
    event->setAccepted(keyScroll(*event));
}

void IVImageCollectionController::keyReleaseEvent(QKeyEvent *event)
{
    event->setAccepted(keyScroll(*event));
}
