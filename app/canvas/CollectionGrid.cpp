#include "CollectionGrid.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int maxColumns = 6;
constexpr int maxRows = 3;
constexpr int smallestCell = 200;
constexpr int gap = 6;

// What suits pictures three wide and two high.
QSize balanced(double aspect, int items)
{
    const double distance = std::abs(aspect - 1.5);
    if (distance <= 0.9) {
        const int side = int(std::pow(items, 1 / (2 - distance)));
        const int columns = (items - 1) / side + 1;
        return {columns, (items - 1) / columns + 1};
    }
    const int side = int(std::clamp<double>(std::pow(items, distance), 1, items));
    const int rows = (items - 1) / side + 1;
    return {(items - 1) / rows + 1, rows};
}

} // namespace

CollectionGrid::CollectionGrid(QSize view, int items)
{
    columns = std::min(view.width() / (smallestCell + gap), maxColumns);
    rows = std::min(view.height() / (smallestCell + gap), maxRows);
    if (items > 0 && items <= columns * rows) {
        const QSize best = balanced(double(view.width()) / view.height(), items);
        columns = std::min(columns, best.width());
        rows = std::min(rows, best.height());
    }
    columns = std::max(columns, 1);
    rows = std::max(rows, 1);
    cellSize = QSize((view.width() - gap) / columns - gap, (view.height() - gap) / rows - gap);
}

QRect CollectionGrid::cell(int index) const
{
    const QPoint corner(
        index % columns * (cellSize.width() + gap), index / columns * (cellSize.height() + gap));
    return {corner + QPoint(gap, gap), cellSize.expandedTo({0, 0})};
}
