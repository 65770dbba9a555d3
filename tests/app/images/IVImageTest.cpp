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

} // namespace
