#pragma once

#include <QPainter>
#include <QPalette>

#include "theme.h"

// Around what has the focus. Links have a colour that shows well on windows, fields and buttons, light or
// dark.
inline void drawFocusRing(QPainter &painter, const QRect &rect, const QPalette &palette, double radius = 3)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const double width = hasHighContrast() ? 3 : 1.5;
    painter.setPen(QPen(palette.color(QPalette::Link), width));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(
        QRectF(rect).adjusted(width / 2, width / 2, -width / 2, -width / 2), radius, radius);
    painter.restore();
}
