#include "IVPlayerScrubberView.h"

#include <algorithm>

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr double knobRadius = 6;

} // namespace

IVPlayerScrubberView::IVPlayerScrubberView(QWidget *parent)
    : QAbstractSlider(parent)
{
    setOrientation(Qt::Horizontal);
    setFocusPolicy(Qt::NoFocus);
    setMinimumSize(24, 20);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

QRectF IVPlayerScrubberView::track() const
{
    return {knobRadius, height() / 2 - 2.0, width() - 2 * knobRadius, 4};
}

void IVPlayerScrubberView::paintEvent(QPaintEvent *)
{
    QRectF played = track();
    played.setWidth(played.width() * sliderPosition() / std::max(1, maximum()));
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 255, 255, 64));
    painter.drawRoundedRect(track(), 2, 2);
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(played, 2, 2);
    painter.drawEllipse(QPointF(played.right(), played.center().y()), knobRadius, knobRadius);
}

void IVPlayerScrubberView::mousePressEvent(QMouseEvent *event)
{
    setSliderDown(event->button() == Qt::LeftButton);
    mouseMoveEvent(event);
}

void IVPlayerScrubberView::mouseMoveEvent(QMouseEvent *event)
{
    const double part = (event->position().x() - track().left()) / track().width();
    if (isSliderDown())
        setSliderPosition(qRound(std::clamp(part, 0.0, 1.0) * maximum()));
}

void IVPlayerScrubberView::mouseReleaseEvent(QMouseEvent *)
{
    setSliderDown(false);
}
