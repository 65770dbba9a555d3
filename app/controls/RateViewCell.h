#pragma once

#include <optional>

#include <QIcon>
#include <QRect>

class QPainter;

// A rating of 0 to 5 as a row of stars in a cell: where they stand, how they look, and which rating a place
// means. Sizes are points.
class RateViewCell {
public:
    static constexpr int maxRating = 5;

    enum Places { OnlyFullStars, AllPlaces };

    explicit RateViewCell(int leftMargin = 10)
        : m_leftMargin(leftMargin)
    {
    }

    QSize size() const;
    QRect starsRect(const QRect &bounds) const;
    QRect starRect(const QRect &bounds, int index) const;
    // None beside the stars. The left half of the first star means 0.
    std::optional<int> ratingAt(const QRect &bounds, const QPoint &point) const;

    // In the colours of the IconPalette that holds.
    void draw(QPainter &painter, const QRect &bounds, int rating, Places places,
        QIcon::Mode mode = QIcon::Normal) const;

private:
    int m_leftMargin;
};
