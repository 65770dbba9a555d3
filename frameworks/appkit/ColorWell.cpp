#include "ColorWell.h"

#include <QColorDialog>
#include <QPainter>

#include "focusRing.h"
#include "theme.h"

ColorWell::ColorWell(QWidget *parent)
    : QAbstractButton(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void ColorWell::setColor(const QColor &color)
{
    m_color = color;
    update();
}

void ColorWell::choose()
{
    auto *panel = new QColorDialog(m_color, this);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setOption(QColorDialog::ShowAlphaChannel);
    connect(panel, &QColorDialog::currentColorChanged, this, &ColorWell::colorChosen);
    connect(panel, &QDialog::rejected, this, [this, old = m_color] { Q_EMIT colorChosen(old); });
    panel->open();
}

void ColorWell::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    const QRectF frame = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.setPen(controlLineColor(palette()));
    painter.setBrush(palette().base());
    painter.drawRoundedRect(frame, look::radius, look::radius);

    painter.setPen(Qt::NoPen);
    const QRectF swatch = frame.adjusted(3, 3, -3, -3);
    if (m_color.alpha() < 255) {
        painter.setBrush(QBrush(Qt::gray, Qt::Dense4Pattern));
        painter.drawRoundedRect(swatch, 2, 2);
    }
    painter.setBrush(m_color);
    painter.drawRoundedRect(swatch, 2, 2);
    if (hasFocus())
        drawFocusRing(painter, rect(), palette(), look::radius);
}
