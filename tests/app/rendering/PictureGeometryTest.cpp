#include "PictureGeometry.h"

#include "support.h"

#include <cmath>
#include <numbers>

namespace {

// Which side of the upright picture the first stored row and column lie on, as cameras define orientations.
enum Side { Top, Bottom, Left, Right };
constexpr struct {
    Side firstRow;
    Side firstColumn;
} sides[] = {{Top, Left}, {Top, Right}, {Bottom, Right}, {Bottom, Left}, {Left, Top}, {Right, Top},
    {Right, Bottom}, {Left, Bottom}};

void place(Side side, double distance, QSizeF upright, QPointF &point)
{
    switch (side) {
    case Top:
        point.setY(distance);
        break;
    case Bottom:
        point.setY(upright.height() - distance);
        break;
    case Left:
        point.setX(distance);
        break;
    case Right:
        point.setX(upright.width() - distance);
        break;
    }
}

// Turns, then crops, then turns upright, then scales, each in the plainest way.
QPointF modelled(const PictureGeometry &geometry, QPointF point)
{
    const double w = geometry.frameSize.width();
    const double h = geometry.frameSize.height();
    const double turn = geometry.angle * std::numbers::pi / 180;
    const double enlargement =
        std::cos(std::abs(turn)) + std::max(w, h) / std::min(w, h) * std::sin(std::abs(turn));
    const double dx = (point.x() - w / 2) * enlargement;
    const double dy = (point.y() - h / 2) * enlargement;
    const QPointF turned(
        w / 2 + dx * std::cos(turn) - dy * std::sin(turn), h / 2 + dx * std::sin(turn) + dy * std::cos(turn));

    const QPointF cropped = turned - geometry.crop.topLeft();
    QPointF upright;
    const QSize size = geometry.displayedSize();
    place(sides[geometry.orientation - 1].firstRow, cropped.y(), size, upright);
    place(sides[geometry.orientation - 1].firstColumn, cropped.x(), size, upright);
    return upright * geometry.scale;
}

double distance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

} // namespace

TEST(PictureGeometry, PutsEveryPointWhereTheStepsLead)
{
    for (int orientation = 1; orientation <= 8; ++orientation) {
        for (const double angle : {0.0, 5.0, -30.0, 45.0}) {
            const PictureGeometry geometry{{600, 400}, angle, {60, 20, 400, 300}, orientation, 0.5};
            const QSize size = orientation < 5 ? QSize(200, 150) : QSize(150, 200);
            EXPECT_EQ(geometry.outputSize(), size);
            const QTransform transform = geometry.transform();
            for (const QPointF point :
                {QPointF(0, 0), QPointF(600, 0), QPointF(123, 321), QPointF(600, 400)}) {
                const QPointF output = transform.map(point);
                EXPECT_LT(distance(output, modelled(geometry, point)), 1e-9) << orientation << " " << angle;
                EXPECT_LT(distance(transform.inverted().map(output), point), 1e-9);
            }
        }
    }
}

TEST(PictureGeometry, StraightensWithoutBlankCornersAndNoMoreThanNeeded)
{
    for (const QSize size : {QSize(600, 400), QSize(300, 900)}) {
        for (const double angle : {3.0, -20.0, 45.0}) {
            const QTransform back = PictureGeometry{size, angle}.straightening().inverted();
            const QRectF frame(QPointF(), size);
            const QRectF reached = back.map(QPolygonF(frame)).boundingRect();
            EXPECT_TRUE(frame.adjusted(-1e-6, -1e-6, 1e-6, 1e-6).contains(reached));
            EXPECT_TRUE(std::abs(reached.width() - frame.width()) < 1e-6
                || std::abs(reached.height() - frame.height()) < 1e-6);
        }
    }
}

TEST(PictureGeometry, TakesCropsThatLeaveTheFrame)
{
    EXPECT_EQ((PictureGeometry{{100, 80}, 0, {50, 50, 100, 100}}.displayedSize()), QSize(50, 30));
    EXPECT_EQ((PictureGeometry{{100, 80}, 0, {200, 0, 10, 10}}.displayedSize()), QSize(100, 80));
    EXPECT_EQ((PictureGeometry{{10000, 3}, 0, {}, 6, 0.01}.outputSize()), QSize(1, 100));
}

TEST(PictureGeometry, FitsThePictureAsShown)
{
    const PictureGeometry geometry{{600, 400}, 0, {}, 6};
    EXPECT_DOUBLE_EQ(geometry.scaleToFit({200, 300}, false), 0.5);
    EXPECT_DOUBLE_EQ(geometry.scaleToFit({800, 1200}, false), 1);
    EXPECT_DOUBLE_EQ(geometry.scaleToFit({800, 1200}, true), 2);
}
