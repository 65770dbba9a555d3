#include "themeBackground.h"

#include <QPainter>
#include <QPixmap>

QBrush themeBackground(const QColor &color, const QString &patternFile)
{
    const QColor ground(color.rgb());
    const QPixmap pattern(patternFile);
    if (pattern.isNull())
        return ground;
    QPixmap tile(pattern.size());
    tile.fill(ground);
    QPainter(&tile).drawPixmap(tile.rect(), pattern);
    return tile;
}
