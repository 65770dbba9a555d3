#include "ExifKey.h"
#include "Frame.h"
#include "pictures.h"

#include <zlib.h>

using namespace KXImageIO;

namespace {

std::string int16(unsigned value)
{
    return {char(value >> 8), char(value)};
}

std::string int32(unsigned value)
{
    return int16(value >> 16) + int16(value & 0xFFFF);
}

std::string chunk(const std::string &type, const std::string &data)
{
    const std::string body = type + data;
    return int32(unsigned(data.size())) + body
        + int32(unsigned(crc32(0, reinterpret_cast<const Bytef *>(body.data()), uInt(body.size()))));
}

// One row of pixels with alpha.
std::string compressed(const std::string &row)
{
    const std::string filtered = '\0' + row;
    std::string data(200, 0);
    uLongf size = data.size();
    compress(reinterpret_cast<Bytef *>(data.data()), &size, reinterpret_cast<const Bytef *>(filtered.data()),
        filtered.size());
    data.resize(size);
    return data;
}

enum Dispose { Keep, Clear, Restore };

std::string frameControl(int x, int width, Dispose dispose, bool blend)
{
    return chunk("fcTL",
        int32(0) + int32(unsigned(width)) + int32(1) + int32(unsigned(x)) + int32(0) + int16(3) + int16(0)
            + char(dispose) + char(blend));
}

std::string frameData(const std::string &row)
{
    return chunk("fdAT", int32(0) + compressed(row));
}

const std::string red("\xFF\0\0\xFF", 4);
const std::string green("\0\xFF\0\xFF", 4);
const std::string faintBlue("\0\0\xFF\x80", 4);
const std::string nothing(4, '\0');

// Four pixels wide, one high.
const std::string header = "\x89PNG\r\n\x1A\n"
    + chunk("IHDR", int32(4) + int32(1) + std::string("\x08\x06\0\0\0", 5))
    + chunk("acTL", int32(0) + int32(0));
const std::string end = chunk("IEND", "");

std::string pixelsOfFrame(const Image &image, size_t frame)
{
    std::string pixels(16, 1);
    image.frames().at(frame)->getCompositeLayer({})->copyToRGBA(
        reinterpret_cast<uint8_t *>(pixels.data()), {0, 0, 4, 1}, 16);
    return pixels;
}

TEST(PNGImageSourceTest, decodesEveryKindOfPixels)
{
    struct Kind {
        const char *command;
        double tolerance; // in 255ths
    };
    const Kind kinds[] = {
        {"convert photo.png", 0.01},
        {"convert alpha.png", 0.01},
        {"convert grey.png", 0.01},
        {"convert few.png -type palette", 0.01},
        {"convert few.png -transparent red -type palettealpha", 0.01},
        {"convert bits.png", 0.01},
        {"convert grey.png -alpha set -channel A -evaluate set 40%", 0.01},
        {"convert alpha.png -interlace PNG", 0.01},
        {"convert photo.png +depth -evaluate multiply 0.7 -depth 16", 0.51},
        {"convert alpha.png -depth 16 -interlace PNG", 0.51},
    };
    const PictureFolder folder;
    for (const Kind &kind : kinds) {
        const std::string png =
            folder.make(kind.command + std::string(" -define png:exclude-chunk=gAMA a.png"), "a.png");
        EXPECT_LE(
            difference(pixelsOf(*loadBytes(png)), referencePixels(folder, "convert a.png")), kind.tolerance)
            << kind.command;
    }
}

TEST(PNGImageSourceTest, composesTheFramesOfAnAnimation)
{
    const auto image = loadBytes(header + chunk("IDAT", compressed(green + green + green + green))
        + frameControl(0, 4, Keep, false) + frameData(red + red + red + nothing)
        + frameControl(1, 1, Restore, false) + frameData(green) + frameControl(2, 2, Clear, true)
        + frameData(faintBlue + faintBlue) + frameControl(0, 1, Keep, false) + frameData(nothing) + end);
    ASSERT_EQ(image->frames().size(), 4u) << image->failure();
    EXPECT_EQ(pixelsOfFrame(*image, 0), red + red + red + nothing);
    EXPECT_EQ(pixelsOfFrame(*image, 1), red + green + red + nothing);
    EXPECT_EQ(pixelsOfFrame(*image, 2), red + red + std::string("\x7F\0\x80\xFF", 4) + faintBlue);
    EXPECT_EQ(pixelsOfFrame(*image, 3), nothing + red + nothing + nothing);
    EXPECT_TRUE(image->sequence().animates);
    EXPECT_DOUBLE_EQ(image->sequence().getDuration(), 4 * 0.03);
}

TEST(PNGImageSourceTest, leavesOutAFrameOutsideThePicture)
{
    const auto image =
        loadBytes(header + frameControl(0, 4, Keep, false) + chunk("IDAT", compressed(red + red + red + red))
            + frameControl(3, 2, Keep, false) + frameData(red + red) + end);
    ASSERT_EQ(image->frames().size(), 1u) << image->failure();
    EXPECT_EQ(pixelsOfFrame(*image, 0), red + red + red + red);
}

TEST(PNGImageSourceTest, keepsAnAnimationToItsFirstSize)
{
    const std::string first =
        frameControl(0, 4, Keep, false) + chunk("IDAT", compressed(red + red + red + red));
    for (const unsigned width : {2u, 0u, 0x80000000u}) {
        const auto image = loadBytes(header + first + chunk("IHDR", int32(width) + int32(1))
            + frameControl(1, 1, Keep, false) + frameData(red) + end);
        ASSERT_EQ(image->frames().size(), 1u) << width << image->failure();
        EXPECT_EQ(pixelsOfFrame(*image, 0), red + red + red + red);
    }
    std::string narrow = header;
    narrow.replace(16, 4, int32(0x80000000));
    EXPECT_NE(loadBytes(narrow + frameControl(0, 1, Keep, false) + end)->failure(), "");
}

TEST(PNGImageSourceTest, showsTheSoundPictureOfADamagedAnimation)
{
    const auto image = loadBytes(header + frameControl(0, 4, Keep, false) + frameControl(0, 4, Keep, false)
        + chunk("IDAT", compressed(red + green + green + red)) + end);
    ASSERT_EQ(image->frames().size(), 1u) << image->failure();
    EXPECT_EQ(pixelsOfFrame(*image, 0), red + green + green + red);
}

TEST(PNGImageSourceTest, hasNoProgramForItsCaption)
{
    const std::string software = chunk("tEXt", std::string("Software\0ScanTool 3", 19));
    const std::string description = chunk("tEXt", std::string("Description\0Grandma in 1954", 27));
    const std::string pixels = chunk("IDAT", compressed(red + green + green + red)) + end;
    const auto caption = [](const std::string &file) {
        const auto tag = loadBytes(file)->metadata().getTag(ExifKey("Exif.Image.UserComment"));
        return tag ? tag->text() : "";
    };
    EXPECT_EQ(caption(header + description + software + pixels), "Grandma in 1954");
    EXPECT_EQ(caption(header + software + pixels), "");
}

TEST(PNGImageSourceTest, takesTheNumbersOfItsColorsBeforeAllElse)
{
    const std::string displayP3 =
        chunk("cICP", std::string("\x0C\x0D\0\1", 4)) + chunk("gAMA", int32(100000));
    const std::string color("\xC8\x64\x32\xFF", 4);
    const auto image =
        loadBytes(header + displayP3 + chunk("IDAT", compressed(color + color + color + color)) + end);
    EXPECT_THAT(shownColor(*image),
        testing::ElementsAre(testing::AllOf(testing::Ge(213), testing::Le(217)),
            testing::AllOf(testing::Ge(91), testing::Le(95)),
            testing::AllOf(testing::Ge(29), testing::Le(33))));
}

TEST(PNGImageSourceTest, takesThePrimariesThatStandAlone)
{
    const auto shown = [](std::initializer_list<unsigned> places) {
        std::string primaries;
        for (const unsigned place : places)
            primaries += int32(place);
        const std::string color("\xC8\x64\x32\xFF", 4);
        const auto image = loadBytes(header + chunk("gAMA", int32(45455)) + chunk("cHRM", primaries)
            + chunk("IDAT", compressed(color + color + color + color)) + end);
        return shownColor(*image);
    };
    EXPECT_THAT(
        shown({31270, 32900, 64000, 33000, 30000, 60000, 15000, 6000}), testing::ElementsAre(200, 100, 50));
    // Those of Display P3.
    EXPECT_THAT(shown({31270, 32900, 68000, 32000, 26500, 69000, 15000, 6000}),
        testing::ElementsAre(testing::AllOf(testing::Ge(213), testing::Le(217)),
            testing::AllOf(testing::Ge(91), testing::Le(95)),
            testing::AllOf(testing::Ge(29), testing::Le(33))));
}

TEST(PNGImageSourceTest, survivesADamagedAnimation)
{
    const std::string file = header + frameControl(0, 4, Keep, false)
        + chunk("IDAT", compressed(red + green + green + red)) + frameControl(1, 2, Restore, true)
        + frameData(faintBlue + red) + frameControl(0, 1, Clear, true) + frameData(green) + end;
    ASSERT_EQ(loadBytes(file)->frames().size(), 3u);
    for (size_t i = 0; i < file.size(); ++i) {
        loadBytes(file.substr(0, i));
        std::string damaged = file;
        damaged[i] = char(damaged[i] ^ 1 << i % 8);
        loadBytes(damaged);
    }
}

TEST(PNGImageSourceTest, showsAllOfAnInterlacedPictureThatWasCutShort)
{
    const PictureFolder folder;
    const std::string png =
        folder.make("convert photo.png -resize 200x200 -blur 0x9 -interlace PNG a.png", "a.png");
    const auto part = pixelsOf(*loadBytes(png.substr(0, png.size() / 2)));
    EXPECT_LT(difference(part, pixelsOf(*loadBytes(png))), 40);
}

} // namespace
