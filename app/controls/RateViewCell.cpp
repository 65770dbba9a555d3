#include "RateViewCell.h"

#include <QPainter>

#include "icon.h"

namespace {

constexpr int starSize = 16;
constexpr int starGap = 5;
constexpr int starPitch = starSize + starGap;

} // namespace

QSize RateViewCell::size() const
{
    return {m_leftMargin + maxRating * starPitch, starSize + 2};
}

QRect RateViewCell::starsRect(const QRect &bounds) const
{
    return starRect(bounds, 0).united(starRect(bounds, maxRating - 1));
}

QRect RateViewCell::starRect(const QRect &bounds, int index) const
{
    return {bounds.x() + m_leftMargin + index * starPitch, bounds.y() + (bounds.height() - starSize) / 2,
        starSize, starSize};
}

std::optional<int> RateViewCell::ratingAt(const QRect &bounds, const QPoint &point) const
{
    const QRect stars = starsRect(bounds);
    if (!stars.contains(point))
        return std::nullopt;
    const int distance = point.x() - stars.x();
    return distance < starSize / 2 ? 0 : distance / starPitch + 1;
}

void RateViewCell::draw(
    QPainter &painter, const QRect &bounds, int rating, Places places, QIcon::Mode mode) const
{
    const QIcon full = icon("star");
    const QIcon empty = icon("star_empty");
    const int count = places == AllPlaces ? maxRating : std::min(rating, maxRating);
    for (int i = 0; i < count; ++i)
        (i < rating ? full : empty).paint(&painter, starRect(bounds, i), Qt::AlignCenter, mode);
}
