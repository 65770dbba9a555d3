#include "GradientSlider.h"

#include <QStyleOptionSlider>
#include <QStylePainter>

GradientSlider::GradientSlider(QWidget *parent)
    : QSlider(Qt::Horizontal, parent)
{
}

void GradientSlider::setTrackGradient(const QGradientStops &colors)
{
    m_colors = colors;
    update();
}

void GradientSlider::paintEvent(QPaintEvent *event)
{
    if (m_colors.isEmpty())
        return QSlider::paintEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRectF groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
    const QRectF track(groove.x(), groove.center().y() - 2, groove.width(), 4);
    QLinearGradient gradient(track.topLeft(), track.topRight());
    gradient.setStops(m_colors);
    if (option.upsideDown) {
        gradient.setStart(track.topRight());
        gradient.setFinalStop(track.topLeft());
    }

    QStylePainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(gradient);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    painter.drawRoundedRect(track, 2, 2);
    painter.setOpacity(1);
    option.subControls = QStyle::SC_SliderHandle;
    painter.drawComplexControl(QStyle::CC_Slider, option);
}
