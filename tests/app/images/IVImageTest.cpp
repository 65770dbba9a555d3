#include "IVEditingManager.h"
#include "IVImageDrawable.h"
#include "ImageManager.h"
#include "ImageProperties.h"
#include "support.h"

#include <cmath>

#include <QPainter>

namespace {

class IVImageTest : public testing::Test {
protected:
    // An 80 x 60 picture: red above, green at the left below, blue at the right below.
    std::shared_ptr<IVImage> makeImage(const std::string &name, const std::string &options = {}) const
    {
        output("convert -size 80x30 xc:red \\( -size 40x30 xc:lime xc:blue +append \\) -append " + options
            + " " + quoted(folder / name));
        return IVImage::imageWithPath(folder / name);
    }

    // What a view of this size shows at last.
    static QImage paint(IVImageDrawable &drawable, const QRect &placement, QSize view)
    {
        QImage canvas(view, QImage::Format_RGB32);
        const auto isSharp = [&] {
            canvas.fill(Qt::black);
            QPainter painter(&canvas);
            drawable.paint(painter, placement, canvas.rect());
            return drawable.isSharp();
        };
        EXPECT_TRUE(waitFor(isSharp));
        return canvas;
    }

    static void expectSame(const QImage &image, const QImage &expected)
    {
        ASSERT_EQ(image.size(), expected.size());
        for (int y = 0; y < image.height(); y += 5) {
            for (int x = 0; x < image.width(); x += 5) {
                const QColor a = image.pixelColor(x, y);
                const QColor b = expected.pixelColor(x, y);
                const int difference = std::max({std::abs(a.red() - b.red()), std::abs(a.green() - b.green()),
                    std::abs(a.blue() - b.blue())});
                ASSERT_LE(difference, 3) << x << ", " << y;
            }
        }
    }

    TempFolder folder;
    IVEditingManager edits;
    ImageManager manager;
};

TEST_F(IVImageTest, DrawsEveryOrientation)
{
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        const auto image = makeImage("turned" + std::to_string(orientation) + ".tiff");
        image->editingObject().change([&](Edits &edits) {
            edits.frames[Edits::AllFrames] = {.orientation = orientation, .crop = QRect(10, 20, 50, 30)};
        });
        const IVImageDrawable drawable(image, image->load());
        const std::string expected = folder / "expected.png";
        output("convert " + quoted(image->path()) + " -crop 50x30+10+20 +repage -orient "
            + std::vector<std::string>{"TopLeft", "TopRight", "BottomRight", "BottomLeft", "LeftTop",
                "RightTop", "RightBottom", "LeftBottom"}[size_t(orientation - 1)]
            + " -auto-orient " + quoted(expected));
        expectSame(drawable.imageOfSize({1000, 1000}), QImage(expected.c_str()));
        EXPECT_EQ(image->size(), drawable.size());
    }
}

TEST_F(IVImageTest, PaintsAnyPartFromTiles)
{
    const std::string file = folder / "large.png";
    output("convert -size 1500x1100 plasma:red-blue -depth 8 " + quoted(file));
    const auto image = IVImage::imageWithPath(file);
    IVImageDrawable drawable(image, image->load());
    const QImage whole = QImage(file.c_str()).convertToFormat(QImage::Format_RGB32);

    // Fitted, with a margin.
    const QImage fitted = paint(drawable, {10, 20, 750, 550}, {800, 600});
    expectSame(fitted.copy(10, 20, 750, 550),
        drawable.imageOfSize({750, 550}).convertToFormat(QImage::Format_RGB32));
    EXPECT_EQ(fitted.pixelColor(5, 5), QColor(Qt::black));
    // At 100 %, scrolled.
    expectSame(paint(drawable, {-600, -400, 1500, 1100}, {640, 480}), whole.copy(600, 400, 640, 480));
    // At 400 %: whole pixels.
    const QImage enlarged = paint(drawable, {-2000, -1600, 6000, 4400}, {400, 200});
    expectSame(enlarged, whole.copy(500, 400, 100, 50).scaled(400, 200));
}

TEST_F(IVImageTest, ShowsTheNewestLookWhileASliderMoves)
{
    const auto image = makeImage("slider.tiff");
    IVImageDrawable drawable(image, image->load());
    paint(drawable, {0, 0, 80, 60}, {80, 60});
    for (int x = 1; x <= 20; ++x) {
        image->editingObject().change(
            [&](Edits &edits) { edits.frames[Edits::AllFrames].crop = QRect(x, 0, 40, 60); });
        QImage canvas(40, 60, QImage::Format_RGB32);
        QPainter painter(&canvas);
        drawable.paint(painter, {0, 0, 40, 60}, canvas.rect()); // never waits
    }
    EXPECT_TRUE(waitFor([&] { return drawable.size() == QSize(40, 60); }));
    const QImage shown = paint(drawable, {0, 0, 40, 60}, {40, 60});
    EXPECT_EQ(shown.pixelColor(18, 50), QColor(Qt::green));
    EXPECT_EQ(shown.pixelColor(22, 50), QColor(Qt::blue));
}

} // namespace
