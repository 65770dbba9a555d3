#include "ProgramTest.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace {

constexpr std::array zoomSteps{0.03125, 0.04347, 0.0625, 0.09, 0.125, 0.1666, 0.25, 0.35, 0.5, 0.666, 1.0,
    1.5, 2.0, 3.0, 4.0, 6.0, 8.0, 11.0, 16.0, 23.0, 32.0};
constexpr int actualSize = 10;
constexpr int wheelUp = 4;
constexpr int wheelDown = 5;

// A ruler is a strip whose red tells how far a pixel is from the mark: exactly beside it, roughly far away.
// So it can be read at any zoom. It is longer than the screen even at the smallest.
constexpr int rulerLength = 60'000;
constexpr int rulerWidth = 160;
constexpr int markPlace = rulerLength / 2 - 170;
constexpr int markRed = 128;

int redAt(double distance)
{
    return markRed + int(std::round(std::copysign(8 * std::log2(1 + std::abs(distance)), distance)));
}

QRgb rulerColor(int distance)
{
    return qRgb(redAt(distance), 40, 200);
}

QImage ruler(QPoint along)
{
    QImage picture(
        along.x() ? QSize(rulerLength, rulerWidth) : QSize(rulerWidth, rulerLength), QImage::Format_RGB32);
    for (int place = 0; place < rulerLength; ++place) {
        const QRgb color = rulerColor(place - markPlace);
        for (int side = 0; side < rulerWidth; ++side)
            picture.setPixel(along * place + along.transposed() * side, color);
    }
    return picture;
}

// No two pixels are alike, and neighbours are far from it: whatever is blurred or displaced shows.
QImage noise()
{
    QImage picture(3000, 2000, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixel(x, y, 0xff000000 | (uint(y * picture.width() + x + 1) * 0x9e3779));
    }
    return picture;
}

// The first place with this colour.
std::optional<QPoint> find(const QImage &picture, QRgb color)
{
    const auto *pixels = reinterpret_cast<const QRgb *>(picture.constBits());
    const int count = picture.width() * picture.height();
    const int index = int(std::find(pixels, pixels + count, color) - pixels);
    return index < count ? std::optional(QPoint(index % picture.width(), index / picture.width()))
                         : std::nullopt;
}

} // namespace

// At the screen's scales 1 and 2.
class ZoomingTest : public ProgramTest, public testing::WithParamInterface<int> {
protected:
    ZoomingTest()
        : ProgramTest(GetParam())
    {
    }

    void zoomAt(QPoint pointer, int wheel) const
    {
        output("xdotool keydown ctrl");
        click(pointer, wheel);
        output("xdotool keyup ctrl");
    }

    void turnWheelOverMark(QPoint along)
    {
        ruler(along).save((photos / "ruler.png").c_str());
        setSettings({{"ResizeWindowToImageZoom", false}, {"MaximizeImageWindow", true}});
        start(quoted(photos / "ruler.png"), "ruler.png");
        ASSERT_TRUE(comesTrue([&] { return find(screenshot(), rulerColor(rulerLength / 3)).has_value(); }));
        press("--repeat " + std::to_string(actualSize + 1) + " ctrl+equal");

        QPoint pointer;
        ASSERT_TRUE(comesTrue([&] {
            const QImage screen = screenshot();
            const auto mark = find(screen, rulerColor(0));
            pointer = mark.value_or(QPoint()) + along.transposed() * rulerWidth / 2 * scale;
            return mark && screen.pixel(pointer + along * scale) == rulerColor(1)
                && showsMark(screen, pointer, along, 1);
        }));

        int step = actualSize;
        for (const int end : {int(zoomSteps.size()) - 1, 0}) {
            while (step != end) {
                zoomAt(pointer, end > step ? wheelUp : wheelDown);
                step += end > step ? 1 : -1;
                const double zoom = zoomSteps[size_t(step)];
                ASSERT_TRUE(comesTrue([&] { return showsMark(screenshot(), pointer, along, zoom); })) << zoom;
            }
        }
    }

    bool showsMark(const QImage &screen, QPoint pointer, QPoint along, double zoom) const
    {
        constexpr int probe = 200; // points
        const auto red = [&](int away) { return qRed(screen.pixel(pointer + along * away)); };
        const bool hasZoom =
            std::abs(red(probe * scale) - redAt(std::floor(probe / zoom + 0.5 / scale))) <= 1;
        // Below actual size, the mark shares a pixel of the screen with its neighbours.
        return hasZoom && (zoom >= 1 ? red(0) == markRed : red(-1) < markRed && markRed < red(1));
    }

    // Waits until the whole screen shows the noise, enlarged so many times and scrolled by device pixels.
    void expectCrop(int times, QPoint scrolled) const
    {
        const QSize size = QSize(1280, 800) * scale;
        const QPoint corner(scrolled.x() / times, scrolled.y() / times);
        const auto box = [](QSize size, QPoint corner) {
            return QString(" -crop %1x%2+%3+%4 +repage")
                .arg(size.width())
                .arg(size.height())
                .arg(corner.x())
                .arg(corner.y())
                .toStdString();
        };
        output("convert " + quoted(photos / "noise.bmp") + box(size / times + QSize(2, 2), corner)
            + " -sample " + std::to_string(100 * times) + '%' + box(size, scrolled - corner * times)
            + " -depth 8 " + quoted(home / "crop.ppm"));
        const QImage crop = QImage((home / "crop.ppm").c_str()).convertToFormat(QImage::Format_RGB32);
        ASSERT_EQ(crop.size(), size);
        ASSERT_TRUE(comesTrue([&] { return screenshot() == crop; }));
    }

    const int scale = GetParam();
};

TEST_P(ZoomingTest, KeepsTheColumnUnderThePointerThroughAllSteps)
{
    turnWheelOverMark({1, 0});
}

TEST_P(ZoomingTest, KeepsTheRowUnderThePointerThroughAllSteps)
{
    turnWheelOverMark({0, 1});
}

TEST_P(ZoomingTest, ShowsThePixelsOfTheFileAndDragsThem)
{
    const QImage picture = noise();
    picture.save((photos / "noise.bmp").c_str());
    setSettings({{"DefaultFullscreenScreen", true}});
    start(quoted(photos / "noise.bmp"), "noise.bmp");
    // Fitted, it leaves only the sides of the screen black.
    ASSERT_TRUE(comesTrue([&] {
        const QImage screen = screenshot();
        const auto isBlack = [&](int x, int y) {
            return screen.pixelColor(QPoint(x, y) * scale) == Qt::black;
        };
        return isBlack(39, 0) && !isBlack(40, 0) && !isBlack(1239, 799);
    }));

    // The pointer is at the image pixel 2.5 * (440 - 40, 300), give or take one.
    const QPoint pointer = QPoint(440, 300) * scale;
    movePointer(pointer);
    press("ctrl+0");
    QPoint scrolled;
    ASSERT_TRUE(comesTrue([&] {
        const QImage screen = screenshot();
        const auto seen = find(screen, picture.pixel(1000, 750));
        scrolled = QPoint(1000, 750) * scale - seen.value_or(QPoint());
        return seen && (*seen - pointer).manhattanLength() <= 2 * scale
            && screen.pixel(*seen + QPoint(100, 100) * scale) == picture.pixel(1100, 850);
    }));
    ASSERT_NO_FATAL_FAILURE(expectCrop(scale, scrolled));

    // Farther than what is drawn ahead, and then against the picture's edges.
    drag(QPoint(1100, 700) * scale, QPoint(187, 59) * scale);
    ASSERT_NO_FATAL_FAILURE(expectCrop(scale, scrolled + QPoint(913, 641) * scale));
    drag(QPoint(1000, 600) * scale, QPoint(100, 100) * scale);
    scrolled = QPoint(3000 - 1280, 2000 - 800) * scale;
    ASSERT_NO_FATAL_FAILURE(expectCrop(scale, scrolled));

    // Enlarged, all pixels are squares of one size. The middle of the pointer's pixel has kept its place.
    for (int step = actualSize; zoomSteps[size_t(step)] < 23; ++step)
        zoomAt(pointer, wheelUp);
    expectCrop(23 * scale, (scrolled + pointer) * 23 + QPoint(11, 11) - pointer);
}

INSTANTIATE_TEST_SUITE_P(Scale, ZoomingTest, testing::Values(1, 2));
