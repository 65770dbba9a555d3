#include "KXProgressIndicator.h"

#include <QPainter>

namespace {

// The alpha of a fin is its place behind the leading one.
void drawFins(QPainter &painter, const QRectF &rect, const QColor &color, int step, auto alphaOf)
{
    const qreal size = std::min(rect.width(), rect.height());
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(rect.center());
    painter.rotate(step * 360.0 / KXProgressIndicator::fins);
    for (int fin = 0; fin < KXProgressIndicator::fins; ++fin) {
        QColor faded = color;
        faded.setAlphaF(float(alphaOf(fin)));
        painter.setPen(QPen(faded, size * 0.0859375, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(0, -size * 0.234375), QPointF(0, -size * 0.421875));
        painter.rotate(-360.0 / KXProgressIndicator::fins);
    }
    painter.restore();
}

} // namespace

KXProgressIndicator::KXProgressIndicator(QWidget *parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    m_timer.setInterval(50);
    connect(&m_timer, &QTimer::timeout, this, [this] {
        m_step = (m_step + 1) % fins;
        update();
    });
}

void KXProgressIndicator::startAnimation()
{
    m_isAnimating = true;
    if (isVisible())
        m_timer.start();
    update();
}

void KXProgressIndicator::stopAnimation()
{
    m_isAnimating = false;
    m_timer.stop();
    update();
}

void KXProgressIndicator::draw(QPainter &painter, const QRectF &rect, const QColor &color, int step)
{
    drawFins(painter, rect, color, step, [](int fin) { return 1 - double(fin) / fins; });
}

void KXProgressIndicator::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const QColor color = palette().color(QPalette::WindowText);
    if (m_isAnimating)
        draw(painter, rect(), color, m_step);
    else
        drawFins(painter, rect(), color, 0, [](int) { return 0.2; });
}

void KXProgressIndicator::showEvent(QShowEvent *)
{
    if (m_isAnimating)
        m_timer.start();
}

void KXProgressIndicator::hideEvent(QHideEvent *)
{
    m_timer.stop();
}
