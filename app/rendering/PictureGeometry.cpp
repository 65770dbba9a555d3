/*
 * Derives sizes and matrices from the few values of a picture's geometry. shownRect() settles the
 * crop, displayedSize() swaps its sides if the orientation does, and outputSize() scales and
 * rounds them. transform() builds on all three, so the matrix and the sizes agree. Nothing is
 * stored, so the fields may change at any time.
 */
#include "PictureGeometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

int scaled(int length, double scale)
{
    return int(std::clamp<double>(std::round(length * scale), 1, 1 << 30));
}

} // namespace

QRect PictureGeometry::shownRect() const
{
    const QRect frame(QPoint(), frameSize);
    // A crop that is null or misses the frame altogether counts as none.
    const QRect shown = crop & frame;
    return shown.isEmpty() ? frame : shown;
}

QSize PictureGeometry::displayedSize() const
{
    const QSize size = shownRect().size();
    return isTransposed() ? size.transposed() : size;
}

QSize PictureGeometry::outputSize() const
{
    const QSize size = displayedSize();
    return {scaled(size.width(), scale), scaled(size.height(), scale)};
}

QTransform PictureGeometry::transform() const
{
    const QRect shown = shownRect();
    const QSize displayed = displayedSize();
    const QSize output = outputSize();
    // Qt applies the leftmost matrix first. The last one divides by the rounded size: 333 pixels
    // at a scale of 0.5 become 167, so the factor is 167 / 333.
    return straightening() * QTransform::fromTranslate(-shown.x(), -shown.y())
        * turning(shown.size(), orientation)
        * QTransform::fromScale(
            double(output.width()) / displayed.width(), double(output.height()) / displayed.height());
}

QTransform PictureGeometry::straightening() const
{
    if (angle == 0 || frameSize.isEmpty())
        return {};
    const double turn = std::clamp(angle, -90.0, 90.0);
    const double slope = std::abs(turn) * std::numbers::pi / 180;
    const auto [shorter, longer] = std::minmax({frameSize.width(), frameSize.height()});
    // The shorter side needs the most growth to cover the corners. A frame of 3000 x 2000 turned
    // by 10 degrees grows by 0.985 + 1.5 * 0.174, about 1.245.
    const double enlargement = std::cos(slope) + double(longer) / shorter * std::sin(slope);
    const QPointF middle = QRectF(QPointF(), frameSize).center();
    return QTransform::fromTranslate(-middle.x(), -middle.y())
        * QTransform::fromScale(enlargement, enlargement) * QTransform().rotate(turn)
        * QTransform::fromTranslate(middle.x(), middle.y());
}

double PictureGeometry::scaleToFit(QSize box, bool enlarge) const
{
    const QSize size = displayedSize();
    if (size.isEmpty())
        return 1;
    const double fitting = std::min(double(box.width()) / size.width(), double(box.height()) / size.height());
    return enlarge ? fitting : std::min(fitting, 1.0);
}

PictureGeometry PictureGeometry::unturned() const
{
    PictureGeometry geometry = *this;
    geometry.orientation = 1;
    return geometry;
}

// Each matrix ends with the shift that brings the picture back to the origin. For orientation 6, a
// point (x, y) goes to (h - y, x), so the top left corner becomes the top right one.
QTransform PictureGeometry::turning(QSizeF size, int orientation)
{
    const double w = size.width();
    const double h = size.height();
    switch (orientation) {
    case 2:
        return {-1, 0, 0, 1, w, 0};
    case 3:
        return {-1, 0, 0, -1, w, h};
    case 4:
        return {1, 0, 0, -1, 0, h};
    case 5:
        return {0, 1, 1, 0, 0, 0};
    case 6:
        return {0, 1, -1, 0, h, 0};
    case 7:
        return {0, -1, -1, 0, h, w};
    case 8:
        return {0, -1, 1, 0, 0, w};
    default:
        return {};
    }
}
