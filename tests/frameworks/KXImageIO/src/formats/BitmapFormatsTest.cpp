#include "MadeFileTest.h"

#include "Frame.h"

#include <cmath>

using namespace KXImageIO;
using namespace std::string_literals;

namespace {

const Made madeFiles[] = {
    {"BMP1", "convert bits.png BMP3:picture"},
    {"BMP4", "convert few.png BMP3:picture"},
    {"BMP4RunLengths", "convert few.png -type palette -compress RLE BMP3:picture"},
    {"BMP8", "convert photo.png -colors 99 -compress none BMP3:picture"},
    {"BMP8RunLengths", "convert photo.png -colors 99 -compress RLE BMP3:picture"},
    {"BMP16", "convert photo.png -define bmp:subtype=RGB565 BMP:picture", "convert photo.png", 9},
    {"BMP16Alpha", "convert alpha.png -define bmp:subtype=ARGB4444 BMP:picture", "convert alpha.png", 17},
    {"BMP24", "convert photo.png BMP3:picture"},
    {"BMP32", "convert alpha.png BMP:picture"},
    {"BMPofOS2", "pngtopam few.png | ppmtobmp -os2 >picture", "convert few.png"},
    {"PlainBits", "convert bits.png -compress none PBM:picture"},
    {"PlainGrey", "convert grey.png -compress none PGM:picture"},
    {"PlainColors16", "convert photo.png -evaluate multiply 0.7 -depth 16 -compress none PPM:picture"},
    {"RawBits", "convert bits.png PBM:picture"},
    {"RawGrey", "convert grey.png PGM:picture"},
    {"RawColors", "convert photo.png PPM:picture"},
    {"RawColors16", "convert photo.png -evaluate multiply 0.7 -depth 16 PPM:picture"},
    {"RawFewLevels", "pngtopam photo.png | pamdepth 15 >picture", "convert picture", 0.01},
    {"RawManyLevels", "pngtopam photo.png | pamdepth 1000 >picture", "convert picture", 0.01},
    {"PAM", "convert alpha.png PAM:picture"},
    {"PAM16", "convert grey.png -evaluate multiply 0.7 -depth 16 PAM:picture"},
    {"PFM", "convert photo.png -endian LSB PFM:picture"},
    {"PFMBigEndian", "convert grey.png -endian MSB PFM:picture"},
    // Radiance holds linear light, which is shown with a fixed gamma.
    {"HDR", "convert photo.png HDR:picture", "convert picture -set colorspace sRGB -evaluate pow 0.45454545",
        0.05},
    {"XPMofFewColors", "convert few.png XPM:picture"},
    {"XPMofManyColors", "convert photo.png -transparent '#000' XPM:picture"},
    {"XBM", "convert bits.png XBM:picture"},
    {"SGI", "convert photo.png -compress none SGI:picture"},
    {"SGIRunLengths", "convert alpha.png -compress RLE SGI:picture"},
    {"SGI16", "convert photo.png -evaluate multiply 0.7 -depth 16 -compress none SGI:picture"},
    {"SGI16RunLengths", "convert grey.png -evaluate multiply 0.7 -depth 16 -compress RLE SGI:picture"},
    {"TGA", "convert alpha.png TGA:picture", "convert TGA:picture -auto-orient"},
    {"TGARunLengths", "convert photo.png -compress RLE TGA:picture", "convert TGA:picture -auto-orient"},
    {"TGAofColorMap", "pngtopam few.png | pamtotga -cmap >picture", "convert few.png"},
    {"TGAofColorMap15", "pngtopam few.png | pamtotga -cmap16 >picture", "convert few.png", 9},
    {"TGAGrey", "pngtopam grey.png | pamtotga -mono >picture", "convert grey.png"},
};

INSTANTIATE_TEST_SUITE_P(BitmapFormats, MadeFileTest, testing::ValuesIn(madeFiles),
    [](const auto &info) { return std::string(info.param.name); });

// Files written by hand, for what no program writes any more.

std::string number(uint32_t value, int bytes = 4)
{
    std::string text;
    for (int i = 0; i < bytes; ++i)
        text += char(value >> (8 * i));
    return text;
}

std::string bitmap(int width, int height, int bits, uint32_t compression, const std::string &colors,
    const std::string &pixels, uint32_t headerSize = 40)
{
    std::string header = number(headerSize) + number(uint32_t(width)) + number(uint32_t(height))
        + number(1, 2) + number(uint32_t(bits), 2) + number(compression) + number(0) + number(2835)
        + number(2835) + number(bits <= 8 ? uint32_t(colors.size() / 4) : 0) + number(0);
    header.resize(headerSize);
    return "BM" + number(0) + number(0) + number(uint32_t(14 + headerSize + colors.size())) + header + colors
        + pixels;
}

const std::string fourColors = "\0\0\0\0\0\0\xff\0\0\xff\0\0\xff\0\0\0"s; // black, red, green, blue

std::string targa(int type, int width, int height, int bits, int descriptor, const std::string &rest)
{
    return "\0\0"s + char(type) + "\0\0\0\0\0\0\0\0\0"s + number(uint32_t(width), 2)
        + number(uint32_t(height), 2) + char(bits) + char(descriptor) + rest;
}

const std::string hdrHeader = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n";

std::string sgi(int storage, int width, int height, int channels, const std::string &rest)
{
    auto big = [](int value) { return std::string{char(value >> 8), char(value)}; };
    std::string header =
        "\x01\xda"s + char(storage) + '\1' + big(3) + big(width) + big(height) + big(channels);
    header.resize(512);
    return header + rest;
}

struct Written {
    const char *name;
    std::string file;
    // Pixel by pixel as RRGGBB, with AA where it isn't opaque; rows end with "/".
    const char *colors;
    int orientation = 1;
};

void PrintTo(const Written &written, std::ostream *out)
{
    *out << written.name;
}

const Written writtenFiles[] = {
    {"BMPTopDown", bitmap(1, -2, 24, 0, "", "\1\2\3\0\4\5\6\0"s), "030201/060504/"},
    {"BMPwith2Bits", bitmap(5, 1, 2, 0, fourColors, "\x1b\x40\0\0"s), "000000 ff0000 00ff00 0000ff ff0000/"},
    {"BMPwithShortColorMap", bitmap(2, 1, 8, 0, fourColors, "\3\x7f\0\0"s), "0000ff 000000/"},
    {"BMPwithoutAlpha", bitmap(2, 1, 32, 0, "", "\1\2\3\0\4\5\6\0"s), "030201 060504/"},
    {"BMPwithAlpha", bitmap(2, 1, 32, 0, "", "\1\2\3\0\4\5\6\x80"s), "03020100 06050480/"},
    {"BMPwithUnusedAlphaMask", bitmap(1, 1, 32, 6, "\xff\0\0\0\0\xff\0\0\0\0\xff\0\0\0\0\xff"s, "\1\2\3\0"s),
        "010203/"},
    {"BMPwithShortHeader", bitmap(2, 1, 8, 0, fourColors, "\1\2\0\0"s, 16), "ff0000 00ff00/"},
    {"BMPinArray", "BA" + std::string(12, '\0') + bitmap(1, 1, 24, 0, "", "\1\2\3\0"s), "030201/"},
    {"BMPwith15Bits", bitmap(2, 1, 16, 0, "", "\0\x7c\x1f\0"s), "ff0000 0000ff/"},
    {"BMPwithSwappedMasks", bitmap(1, 1, 32, 3, "\xff\0\0\0\0\xff\0\0\0\0\xff\0"s, "\1\2\3\4"), "010203/"},
    // Two red pixels; then two rows up and one to the right a green one.
    {"BMPwithDelta", bitmap(4, 4, 8, 1, fourColors, "\2\1\0\2\1\2\1\2\0\1"s),
        "000000 000000 000000 000000/000000 000000 000000 00ff00/"
        "000000 000000 000000 000000/ff0000 ff0000 000000 000000/"},
    // A run of three, three single ones, and a run that is longer than the row.
    {"BMPwithRunLengths4", bitmap(6, 2, 4, 2, fourColors, "\3\x12\0\3\x12\x30\0\0\x0a\x11\0\1"s),
        "ff0000 ff0000 ff0000 ff0000 ff0000 ff0000/ff0000 00ff00 ff0000 ff0000 00ff00 0000ff/"},
    {"TGAfromBottomLeft", targa(2, 2, 2, 24, 0x00, "\1\1\1\2\2\2\3\3\3\4\4\4"),
        "030303 040404/010101 020202/"},
    {"TGAfromBottomRight", targa(2, 2, 2, 24, 0x10, "\1\1\1\2\2\2\3\3\3\4\4\4"),
        "040404 030303/020202 010101/"},
    {"TGAfromTopLeft", targa(2, 2, 2, 24, 0x20, "\1\1\1\2\2\2\3\3\3\4\4\4"), "010101 020202/030303 040404/"},
    {"TGAfromTopRight", targa(2, 2, 2, 24, 0x30, "\1\1\1\2\2\2\3\3\3\4\4\4"), "020202 010101/040404 030303/"},
    // A run of three pixels goes on in the second row.
    {"TGAwithLongRuns", targa(10, 2, 2, 24, 0x00, "\x82\1\2\3\0\4\5\6"s), "030201 060504/030201 030201/"},
    {"TGAwithGreyAndAlpha", targa(3, 2, 1, 16, 0x28, "\x10\xff\x20\x80"), "101010 20202080/"},
    // The fourth byte counts where it leaves anything to be seen, whatever the header says of it.
    {"TGAwithAlpha", targa(2, 2, 1, 32, 0x28, "\1\2\3\0\4\5\6\x80"s), "03020100 06050480/"},
    {"TGAofUnsetAlpha", targa(2, 2, 1, 32, 0x28, "\1\2\3\0\4\5\6\0"s), "030201 060504/"},
    {"TGAofUnsetAlphaInRuns", targa(10, 2, 1, 32, 0x28, "\x81\1\2\3\0"s), "030201 030201/"},
    {"TGAwithAlphaInRunsThatNobodyTells", targa(10, 2, 1, 32, 0x20, "\1\1\2\3\x80\4\5\6\0"s),
        "03020180 06050400/"},
    {"TGAwithAlphaInColorMap", "\0\1\1\0\0\2\0\x20\0\0\0\0\2\0\1\0\x08\x20\1\2\3\x80\4\5\6\xff\0\1"s,
        "03020180 060504/"},
    {"TGAwith15Bits", targa(2, 2, 1, 16, 0x20, "\0\x7c\xe0\3"s), "ff0000 00ff00/"},
    {"PlainBitsWithoutSpace", "P1 # size\n3 2\n#bits\n010\n1 01",
        "ffffff 000000 ffffff/000000 ffffff 000000/"},
    {"NumberedGrey", "P8 2 1 3 \1\3", "555555 ffffff/"},
    {"GreyWithAlpha", "PA 1 1 255 2 \x10\x20", "10101020/"},
    {"PortableColorMap", "PX 3 1 1 1 257 \x10\x20\x30\x40\x50\x60\1\0\2"s, "40506000 102030 ffffff/"},
    // One of 1, 1, 1 repeats the pixel before it.
    {"HDRwithOldRuns", hdrHeader + "-Y 1 +X 4\n\x80\0\0\x81\1\1\1\2\0\x80\0\x81"s,
        "ff0000 ff0000 ff0000 00ff00/"},
    {"HDRTurned", hdrHeader + "+X 1 +Y 2\n\x80\0\0\x81\0\x80\0\x81"s, "ff0000 00ff00/", 8},
    {"XPMwithNames",
        "/* XPM */\nstatic char *x[] = {\n\"5 1 5 1\",\"  c Light Goldenrod m white\",\"a\tm white "
        "c\tgrey50\",\"b c None\","
        "\"c c #F80\",\"d c #123456789ABC s name\",\n\"dcba \"};",
        "12569a ff8800 ffffff00 7f7f7f eedd82/"},
    {"XBMofX10",
        "/* Made by hand */\n#define x_width 18\n#define x_height 1\n#define x_x_hot 3\nstatic short "
        "x_bits[] = {\n0x8001, "
        "0x0002};",
        "000000 ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff ffffff "
        "ffffff "
        "000000 ffffff 000000/"},
    // The bottom row came, and half of the one above it.
    {"BMPCut", bitmap(2, 3, 24, 0, "", "\1\1\1\2\2\2\0\0\3\3\3"s),
        "000000 000000/030303 000000/010101 020202/"},
    {"SGICut", sgi(0, 2, 2, 1, "\1\2\3"), "030303 000000/010101 020202/"},
};

std::string colorsOf(const Pixels &pixels)
{
    std::string text;
    for (size_t i = 0; i < pixels.samples.size(); i += 4) {
        char color[9];
        auto byte = [&](size_t plane) {
            return unsigned(std::lround(std::min(pixels.samples[i + plane], 1.F) * 255));
        };
        std::snprintf(color, sizeof color, "%02x%02x%02x%02x", byte(0), byte(1), byte(2), byte(3));
        text += byte(3) == 255 ? std::string(color, 6) : color;
        text += (i / 4 + 1) % size_t(pixels.size.width) == 0 ? '/' : ' ';
    }
    return text;
}

class WrittenFileTest : public testing::TestWithParam<Written> { };

TEST_P(WrittenFileTest, hasTheseColors)
{
    auto image = loadBytes(GetParam().file);
    EXPECT_EQ(image->failure(), "");
    EXPECT_EQ(colorsOf(pixelsOf(*image)), GetParam().colors);
    EXPECT_EQ(image->calcOrientation(), GetParam().orientation);
}

INSTANTIATE_TEST_SUITE_P(BitmapFormats, WrittenFileTest, testing::ValuesIn(writtenFiles),
    [](const auto &info) { return std::string(info.param.name); });

TEST(TGAImageSourceTest, readsPicturesOneAfterAnother)
{
    const std::string first = targa(10, 2, 1, 24, 0x20, "\x81\1\2\3");
    const std::string second = targa(2, 1, 1, 24, 0x20, "\4\5\6");
    auto image = loadBytes(first + second);
    EXPECT_EQ(colorsOf(pixelsOf(*image, 0)), "030201 030201/");
    EXPECT_EQ(colorsOf(pixelsOf(*image, 1)), "060504/");

    // Left-overs that happen to look like the start of another picture.
    EXPECT_EQ(loadBytes(first + targa(2, 9999, 9999, 24, 0x20, "\1\2\3"))->frames().size(), 1U);

    // In the format's second version a smaller copy may follow, which is no picture of its own.
    const std::string footer = number(0) + number(0) + "TRUEVISION-XFILE.\0"s;
    EXPECT_EQ(loadBytes(first + second + footer)->frames().size(), 1U);
}

TEST(BitmapFormatsTest, refusesWhatItCannotShow)
{
    const std::pair<const char *, std::string> files[] = {
        {"BMP with a JPEG picture inside", bitmap(1, 1, 24, 4, "", "\1\2\3\0"s)},
        {"BMP of 64 bits", bitmap(1, 1, 64, 0, "", "\1\2\3\0\1\2\3\0"s)},
        {"BMP without pixels", bitmap(1, 1, 24, 0, "", "")},
        {"BMP array without end", "BABABABABABABABABABABABABABABABABA"},
        {"BMP of negative width", bitmap(-1, 1, 24, 0, "", "\1\2\3\0"s)},
        {"BMP of the lowest height", bitmap(1, INT32_MIN, 24, 0, "", "\1\2\3\0"s)},
        {"HDR without format", "#?RADIANCE\n\n-Y 1 +X 1\n\x80\0\0\x81"s},
        {"SGI without pixels", sgi(0, 2, 2, 1, "")},
        {"SGI run beyond its row", sgi(1, 2, 1, 1, "\0\0\2\x08\0\0\0\3\5\1\0"s)},
        {"XPM with an unknown colour", "/* XPM */ {\"1 1 1 1\",\"a c nocolor\",\"a\"}"},
        {"XPM for screens without colours", "/* XPM */ {\"1 1 1 1\",\"a m white\",\"a\"}"},
        {"Portable bitmap without size", "P5 "},
    };
    for (const auto &[name, file] : files) {
        auto image = loadBytes(file);
        EXPECT_EQ(image->state(), Image::State::Failed) << name;
        EXPECT_TRUE(image->frames().empty()) << name;
    }
}

} // namespace
