#include "CanvasGeometry.h"
#include "support.h"

#include <array>
#include <cmath>

using Mode = ZoomController::Mode;

namespace {

constexpr QSize picture(6000, 4000);

// The image pixel that is seen at a device pixel.
QPoint pixelAt(const CanvasGeometry &geometry, QPoint place)
{
    const QPointF pixel =
        (QPointF(place) + QPointF(0.5, 0.5) - geometry.placement().topLeft()) / geometry.scale();
    return {int(std::floor(pixel.x())), int(std::floor(pixel.y()))};
}

} // namespace

TEST(CanvasGeometry, FitsPicturesIntoTheView)
{
    struct Case {
        QSize picture;
        Mode mode;
        QRect placement;
        bool hasHorizontalBar;
        bool hasVerticalBar;
        bool isDocument = false;
        bool fitsEnlarged = false;
    };
    // In a view of 1000 x 600 with scroll bars 10 wide.
    const std::array cases{
        Case{{6000, 4000}, Mode::FitScreen, {50, 0, 900, 600}, false, false},
        Case{{100, 50}, Mode::FitScreen, {0, 50, 1000, 500}, false, false},
        Case{{100, 51}, Mode::Fit, {450, 274, 100, 51}, false, false},
        Case{{4000, 1000}, Mode::FillScreen, {0, 0, 2360, 590}, true, false},
        Case{{1000, 1000}, Mode::FillScreen, {0, 0, 990, 990}, false, true},
        Case{{4000, 1}, Mode::FillScreen, {0, 279, 128000, 32}, true, false},
        Case{{400, 300}, Mode::Fit, {100, 0, 800, 600}, false, false, true},
        Case{{400, 300}, Mode::Fit, {100, 0, 800, 600}, false, false, false, true},
        Case{{330, 300}, Mode::FillScreen, {0, 0, 990, 900}, false, true, true},
        Case{{1000, 600}, Mode::Scale, {0, 0, 1000, 600}, false, false},
        Case{{995, 700}, Mode::Scale, {-3, -55, 995, 700}, true, true},
        Case{{985, 700}, Mode::Scale, {2, -50, 985, 700}, false, true},
    };
    for (const Case &c : cases) {
        const CanvasGeometry geometry(
            c.picture, {{1000, 600}, 10, 1, c.isDocument, c.fitsEnlarged}, c.mode, 1);
        EXPECT_EQ(geometry.placement(), c.placement)
            << c.picture.width() << " x " << c.picture.height() << ", mode " << int(c.mode) << ": "
            << geometry.placement().x() << " " << geometry.placement().y() << " "
            << geometry.placement().width() << " " << geometry.placement().height();
        EXPECT_EQ(geometry.hasHorizontalBar(), c.hasHorizontalBar);
        EXPECT_EQ(geometry.hasVerticalBar(), c.hasVerticalBar);
    }
}

TEST(CanvasGeometry, KeepsThePixelUnderThePointerThroughAllSteps)
{
    for (const double ratio : {1.0, 2.0}) {
        const CanvasGeometry::View view{QSize(1001, 601) * ratio, 15, ratio};
        const QPoint pointer = QPoint(333, 222) * ratio;
        const QPointF anchor = QPointF(pointer) + QPointF(0.5, 0.5);
        CanvasGeometry geometry(picture, view, Mode::Scale, 1);
        const QPoint pixel = pixelAt(geometry, pointer);

        double scale = 1;
        // As far in as it goes, out to where the edges come into view, and the same again.
        for (const auto &[end, direction] : {std::pair(32.0, 1), std::pair(0.25, -1), std::pair(32.0, 1)}) {
            while (scale != end) {
                scale = ZoomController::stepFrom(scale, direction);
                geometry = geometry.next(view, Mode::Scale, scale, anchor);
                const QPoint difference = pixelAt(geometry, pointer) - pixel;
                // Below actual size, a device pixel may hold several image pixels.
                const double several = scale < 1 ? std::max(1.0, 1 / geometry.scale()) : 0;
                EXPECT_LE(std::abs(difference.x()), several) << scale;
                EXPECT_LE(std::abs(difference.y()), several) << scale;
            }
        }
    }
}

TEST(CanvasGeometry, KeepsTheMiddleWhenTheViewIsResized)
{
    const CanvasGeometry before(picture, {{1000, 600}, 0, 1}, Mode::Scale, 2);
    const CanvasGeometry after = before.next({{600, 800}, 0, 1}, Mode::Scale, 2, {});
    EXPECT_EQ(pixelAt(after, {300, 400}), pixelAt(before, {500, 300}));
}

TEST(CanvasGeometry, ZoomsAboutTheNearestEdgeForAPointerOutside)
{
    const CanvasGeometry::View view{{1000, 600}, 0, 1};
    const CanvasGeometry before(picture, view, Mode::Scale, 0.5);
    const CanvasGeometry after = before.next(view, Mode::Scale, 1, QPointF(300, -200));
    EXPECT_LE((pixelAt(after, {300, 0}) - pixelAt(before, {300, 0})).manhattanLength(), 2);
}

TEST(ZoomController, GoesToTheNextStep)
{
    struct Case {
        double from;
        int steps;
        double to;
    };
    const std::array cases{Case{32, 1, 32}, Case{0.03125, -1, 0.03125}, Case{0.05, 1, 0.0625},
        Case{1.2, -1, 1}, Case{1, 1, 1.5}, Case{1, -2, 0.5}, Case{1.000001, 1, 1.5}, Case{0.01, -1, 0.01},
        Case{40, 1, 40}};
    for (const Case &c : cases)
        EXPECT_EQ(ZoomController::stepFrom(c.from, c.steps), c.to) << c.from << ", " << c.steps << " steps";
}

TEST(ZoomController, MapsTheSliderToScales)
{
    ZoomController zoom;
    for (const auto &[value, scale] :
        {std::pair(0.0, 1 / 32.0), std::pair(25.0, 1 / 16.5), std::pair(50.0, 1.0), std::pair(75.0, 16.5)}) {
        zoom.setZoomValue(value);
        EXPECT_NEAR(zoom.scaleFactor(), scale, 1e-9);
        zoom.setCurrentScaleFactor(scale);
        EXPECT_NEAR(zoom.zoomValue(), value, 1e-9);
    }
}
