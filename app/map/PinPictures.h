#pragma once

#include <QColor>
#include <QHash>
#include <QPixmap>

class QPainter;

// Paints pins of one colour. Each kind is drawn once and then copied, since there may be thousands in sight.
class PinPictures {
public:
    // Where a pin can be taken, from its tip, in points.
    static constexpr QRect frame{-13, -33, 26, 35};

    void setLook(const QColor &color, double scale);
    void draw(QPainter &painter, QPoint tip, qsizetype numberOfImages);

private:
    QPixmap picture(qsizetype numberOfImages) const;

    QColor m_color;
    double m_scale = 1;
    QHash<qsizetype, QPixmap> m_pictures;
};
