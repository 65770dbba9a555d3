#include "transparencyBackdrop.h"

#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"

#include <cmath>

#include <QPainter>
#include <QPixmap>

namespace {

QBrush checkerboard(double ratio)
{
    constexpr int checkerSide = 8; // points
    const int side = int(std::round(checkerSide * ratio));
    QPixmap tile(2 * side, 2 * side);
    tile.fill(QColor(204, 204, 204));
    QPainter painter(&tile);
    painter.fillRect(0, 0, side, side, Qt::white);
    painter.fillRect(side, side, side, side, Qt::white);
    return tile;
}

} // namespace

QBrush transparencyBackdrop(double ratio)
{
    const auto &colors = FontsAndColorsPrefs::sharedPrefs();
    if (!DisplayPrefs::sharedPrefs().renderAlphaChannel())
        return colors.thumbnailTransparentColor();
    return colors.drawsCheckerboard() ? checkerboard(ratio) : QBrush();
}
