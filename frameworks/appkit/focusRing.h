#pragma once

#include <QPainter>
#include <QPalette>

// Around what has the focus. Links have a colour that shows well on windows, fields and buttons, light or dark.
inline void drawFocusRing(QPainter &painter, const QRect &rect, const QPalette &palette, double radius = 3)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(palette.color(QPalette::Link), 1.5));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(rect).adjusted(0.75, 0.75, -0.75, -0.75), radius, radius);
    painter.restore();
}
