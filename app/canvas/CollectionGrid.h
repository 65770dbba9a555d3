#pragma once

#include <QRect>

// Equal cells that fill a view with pictures side by side, in a balanced arrangement. A view that is too
// small for all shows fewer.
struct CollectionGrid {
    CollectionGrid(QSize view, int items);

    int numberOfCells() const { return columns * rows; }
    QRect cell(int index) const; // row by row

    int columns = 1;
    int rows = 1;
    QSize cellSize;
};
