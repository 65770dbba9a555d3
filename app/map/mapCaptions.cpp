#include "mapCaptions.h"

#include "theme.h"

#include <cmath>

#include <QPainter>

namespace {

constexpr int captionPadding = 6;

void drawCaption(QPainter &painter, const QRect &frame, const QPalette &palette, const QString &caption)
{
    QColor ground = palette.color(QPalette::Window);
    ground.setAlpha(200);
    painter.fillRect(frame, ground);
    painter.setPen(palette.color(QPalette::WindowText));
    painter.setFont(smallFont());
    painter.drawText(frame, Qt::AlignCenter, caption);
}

int captionHeight()
{
    return QFontMetrics(smallFont()).height() + 4;
}

} // namespace

// As long as 1, 2 or 5 times a power of ten.
void drawMapScale(QPainter &painter, const MapRegion &region, const QPalette &palette)
{
    const double most = 140 * region.metresPerPoint();
    const double unit = std::pow(10, std::floor(std::log10(most)));
    const double metres = unit * (most >= 5 * unit ? 5 : most >= 2 * unit ? 2 : 1);
    const QRect frame(look::spacing, region.size.height() - look::spacing - captionHeight(),
        qRound(metres / region.metresPerPoint()), captionHeight());
    drawCaption(painter, frame, palette,
        metres < 1000 ? QString("%1 m").arg(metres) : QString("%1 km").arg(metres / 1000));
    const QPoint bracket[] = {frame.bottomLeft() - QPoint(0, 5), frame.bottomLeft(), frame.bottomRight(),
        frame.bottomRight() - QPoint(0, 5)};
    painter.drawPolyline(bracket, 4);
}

void drawMapCredits(
    QPainter &painter, const MapRegion &region, const QPalette &palette, const QString &credits)
{
    QRect frame(
        0, 0, QFontMetrics(smallFont()).horizontalAdvance(credits) + 2 * captionPadding, captionHeight());
    frame.moveBottomRight(QRect({}, region.size).bottomRight());
    frame.moveLeft(std::max(0, frame.left()));
    drawCaption(painter, frame, palette, credits);
}
