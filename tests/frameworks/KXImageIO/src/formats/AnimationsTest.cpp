#include "Frame.h"
#include "pictures.h"

using namespace KXImageIO;
using namespace std::string_literals;

namespace {

TEST(AnimationsTest, keepTheDelaysOfAGIF)
{
    const PictureFolder folder;
    const auto image = loadBytes(folder.make(
        "convert -delay 7 few.png -delay 50 \\( photo.png -crop 9x9+5+5 \\) GIF:picture", "picture"));
    ASSERT_EQ(image->frames().size(), 2u) << image->failure();
    EXPECT_EQ(image->getImageUTI(), "com.compuserve.gif");
    EXPECT_TRUE(image->sequence().animates);
    EXPECT_DOUBLE_EQ(image->sequence().getDelay(0), 0.07);
    EXPECT_DOUBLE_EQ(image->sequence().getDelay(1), 0.5);
}

TEST(AnimationsTest, disposeOfFramesAsAGIFAsks)
{
    const PictureFolder folder;
    const auto image = loadBytes(folder.make(
        "convert -dispose none few.png -dispose previous \\( bits.png -crop 9x9+5+5 \\) -dispose background"
        " \\( bits.png -crop 9x9+9+9 \\) -dispose none \\( bits.png -crop 20x9+0+2 -transparent black \\) "
        "GIF:picture",
        "picture"));
    for (size_t frame = 0; frame < 4; ++frame) {
        const std::string judge = "convert GIF:picture -background none -coalesce \\( -clone "
            + std::to_string(frame) + " \\) -delete 0--2";
        EXPECT_LE(difference(pixelsOf(*image, frame), referencePixels(folder, judge)), 0.01) << frame;
    }
}

TEST(AnimationsTest, blendAndDisposeOfFramesAsAWebPAsks)
{
    const PictureFolder folder;
    const auto image = loadBytes(
        folder.make("convert alpha.png -crop 12x10+9+6 +repage part.png"
                    " && for i in few part; do cwebp -quiet -lossless -exact $i.png -o $i.webp; done"
                    " && webpmux -frame few.webp +10 -frame part.webp +20+4+2+1+b"
                    " -frame part.webp +30+20+8+0-b -o picture 2>log",
            "picture"));
    ASSERT_EQ(image->frames().size(), 3u) << image->failure();
    EXPECT_DOUBLE_EQ(image->sequence().getDelay(2), 0.03);
    const std::string blended = "convert few.png part.png -geometry +4+2 -composite";
    const std::string cleared = "convert few.png -alpha set -compose Copy \\( -size 12x10 xc:none \\)"
                                " -geometry +4+2 -composite part.png -geometry +20+8 -composite";
    EXPECT_LE(difference(pixelsOf(*image, 1), referencePixels(folder, blended)), 1);
    EXPECT_LE(difference(pixelsOf(*image, 2), referencePixels(folder, cleared)), 0.01);
}

// A recording of a calm screen: each frame sets one more dot.
TEST(AnimationsTest, holdAllFramesOfALongRecording)
{
    constexpr size_t count = 900;
    std::string gif = "GIF89a\x7F\7\x37\4\x80\0\0\xFF\xFF\xFF\0\0\0"s;
    for (size_t i = 0; i < count; ++i)
        gif += ","s + char(2 * i) + char(2 * i >> 8) + "\0\0\1\0\1\0\0\2\2\x44\1\0"s;
    const PictureFolder folder;
    const std::string webp =
        folder.make("convert -size 1x1 xc:white dot.png && cwebp -quiet -lossless dot.png -o dot.webp"
                    " && { seq -f '-frame dot.webp +10+%.0f+0' 0 2 1798; echo -o picture; } >arguments"
                    " && sed -i '$i -frame dot.webp +10+1918+1078' arguments && webpmux arguments 2>log",
            "picture");
    for (const std::string &file : {gif + ';', webp}) {
        const auto image = loadBytes(file);
        EXPECT_EQ(image->size(), (KXSize{1919, 1079})) << image->failure();
        ASSERT_GE(image->frames().size(), count) << image->getImageUTI();
        EXPECT_FALSE(image->sequence().lacksFrames());
        std::vector<uint8_t> row(1919 * 4);
        for (const size_t frame : {0u, 400u, 899u}) {
            image->frames()[frame]->getCompositeLayer({})->copyToRGBA(
                row.data(), {0, 0, 1919, 1}, row.size());
            for (size_t x = 0; x < 1919; ++x)
                ASSERT_EQ(row[4 * x + 3], x % 2 == 0 && x <= 2 * frame ? 255 : 0) << frame << ' ' << x;
        }
    }
}

} // namespace
