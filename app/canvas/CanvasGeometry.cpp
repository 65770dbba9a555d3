#include "CanvasGeometry.h"

#include <algorithm>
#include <cmath>

using Mode = ZoomController::Mode;

namespace {

// Halves go down, also when the sum before was a trifle off.
double rounded(double offset)
{
    return std::ceil(offset - 0.5 - 1e-6);
}

bool exceeds(double length, int room)
{
    return std::round(length) > room;
}

double insideView(double offset, int size, int view)
{
    return size <= view ? std::floor((view - size) / 2.0) : std::clamp<double>(offset, view - size, 0);
}

// Where a picture is scrolled to, if it goes by the same share of its range as another one.
double likewise(int position, int range, int otherPosition, int otherRange)
{
    return otherRange > 0 ? std::round(double(otherPosition) / otherRange * range) : position;
}

} // namespace

CanvasGeometry::CanvasGeometry(QSize picture, const View &view, Mode mode, double zoom)
    : m_picture(picture)
    , m_mode(mode)
    , m_viewSize(view.size)
{
    if (picture.isEmpty() || view.size.isEmpty())
        return;
    const double fitting =
        std::min(double(view.size.width()) / picture.width(), double(view.size.height()) / picture.height());
    switch (mode) {
    case Mode::Fit:
        m_scale = view.isDocument || view.fitsEnlarged ? fitting : std::min(fitting, view.actualSize);
        break;
    case Mode::FitScreen:
        m_scale = fitting;
        break;
    case Mode::FillScreen:
        fill(view);
        m_scale = std::min(m_scale, std::max(fitting, largestZoom * view.actualSize));
        break;
    case Mode::Scale:
        m_scale = zoom * view.actualSize;
        chooseBars(QSizeF(picture) * m_scale, view);
        break;
    }
    m_size = (QSizeF(picture) * m_scale).toSize().expandedTo({1, 1});
    if (mode != Mode::FillScreen)
        m_offset = middle() - QPointF(m_size.width(), m_size.height()) / 2;
    stayInside();
    m_offset = {rounded(m_offset.x()), rounded(m_offset.y())};
}

void CanvasGeometry::fill(const View &view)
{
    const double aspect = double(m_picture.width()) / m_picture.height();
    if (aspect > 1 && !view.isDocument) {
        setBars(exceeds(view.size.height() * aspect, view.size.width()), false, view);
        m_scale = double(m_viewSize.height()) / m_picture.height();
    } else {
        setBars(false, exceeds(view.size.width() / aspect, view.size.height()), view);
        m_scale = double(m_viewSize.width()) / m_picture.width();
    }
}

// One bar takes room that may make the other one necessary.
void CanvasGeometry::chooseBars(QSizeF size, const View &view)
{
    const bool isWide = exceeds(size.width(), view.size.width());
    const bool isHigh = exceeds(size.height(), view.size.height());
    setBars(isWide || (isHigh && exceeds(size.width(), view.size.width() - view.barWidth)),
        isHigh || (isWide && exceeds(size.height(), view.size.height() - view.barWidth)), view);
}

void CanvasGeometry::setBars(bool horizontal, bool vertical, const View &view)
{
    m_hasHorizontalBar = horizontal;
    m_hasVerticalBar = vertical;
    const QSize bars(vertical ? view.barWidth : 0, horizontal ? view.barWidth : 0);
    m_viewSize = (view.size - bars).expandedTo({1, 1});
}

CanvasGeometry CanvasGeometry::next(
    const View &view, Mode mode, double zoom, std::optional<QPointF> anchor) const
{
    CanvasGeometry result(m_picture, view, mode, zoom);
    if (m_scale <= 0 || result.m_scale <= 0)
        return result;
    if (mode == Mode::FillScreen)
        return m_mode == mode ? next(m_picture, view, mode, zoom) : result;
    if (anchor) {
        anchor = QPointF(std::clamp<double>(anchor->x(), 0, m_viewSize.width()),
            std::clamp<double>(anchor->y(), 0, m_viewSize.height()));
    }
    const QPointF inPicture = (anchor.value_or(middle()) - m_offset) / m_scale;
    result.m_offset = anchor.value_or(result.middle()) - inPicture * result.m_scale;
    result.stayInside();
    if (!anchor)
        result.m_offset = {rounded(result.m_offset.x()), rounded(result.m_offset.y())};
    return result;
}

CanvasGeometry CanvasGeometry::next(QSize picture, const View &view, Mode mode, double zoom) const
{
    CanvasGeometry result(picture, view, mode, zoom);
    const QPoint start = result.scrollPosition();
    const QSize range = result.scrollRange();
    result.scrollTo({likewise(start.x(), range.width(), scrollPosition().x(), scrollRange().width()),
        likewise(start.y(), range.height(), scrollPosition().y(), scrollRange().height())});
    return result;
}

void CanvasGeometry::stayInside()
{
    m_offset = {insideView(m_offset.x(), m_size.width(), m_viewSize.width()),
        insideView(m_offset.y(), m_size.height(), m_viewSize.height())};
}

QRect CanvasGeometry::placement() const
{
    return {QPoint(int(rounded(m_offset.x())), int(rounded(m_offset.y()))), m_size};
}

QSize CanvasGeometry::scrollRange() const
{
    return (m_size - m_viewSize).expandedTo({0, 0});
}

bool CanvasGeometry::canScroll() const
{
    return scrollRange() != QSize(0, 0);
}

QPoint CanvasGeometry::scrollPosition() const
{
    return {std::max(0, -placement().x()), std::max(0, -placement().y())};
}

void CanvasGeometry::scrollTo(QPointF position)
{
    m_offset = -position;
    stayInside();
}
