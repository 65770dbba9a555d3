#include "RateView.h"

#include <QMouseEvent>
#include <QPainter>

#include "icon.h"
#include "text.h"

RateView::RateView(QWidget *parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void RateView::setRating(int rating)
{
    m_rating = rating;
    setAccessibleDescription(rating == 1 ? text("1 star") : text("%1 stars", {QString::number(rating)}));
    update();
}

void RateView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const IconPalette colors(palette());
    m_cell.draw(
        painter, rect(), m_rating, RateViewCell::AllPlaces, isEnabled() ? QIcon::Normal : QIcon::Disabled);
}

void RateView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        mouseMoveEvent(event);
    else
        event->ignore();
}

// Beside the stars, the last one holds.
void RateView::mouseMoveEvent(QMouseEvent *event)
{
    if (const auto rating = m_cell.ratingAt(rect(), event->position().toPoint()))
        setRating(*rating);
}

void RateView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        Q_EMIT rated(m_rating);
}
