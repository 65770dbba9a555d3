#include "TorvaPanel.h"

#include <QPainter>

#include "theme.h"

TorvaPanel::TorvaPanel(QWidget *window)
    : QWidget(window)
{
    setPalette(darkPalette());
}

void TorvaPanel::paintEvent(QPaintEvent *)
{
    constexpr int radius = 6;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor::fromRgbF(0.1F, 0.1F, 0.1F, 0.75F));
    painter.drawRoundedRect(rect(), radius, radius);
}
