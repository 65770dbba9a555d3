#include "pictures.h"

#include "Frame.h"

using namespace KXImageIO;
using namespace std::string_literals;

namespace {

struct Made {
    const char *name;
    const char *command; // makes the file "picture"
    const char *reference = "convert picture"; // what it shows
    double tolerance = 0;
};

void PrintTo(const Made &made, std::ostream *out)
{
    *out << made.name;
}

const Made madeFiles[] = {
    { "BMP1", "convert bits.png BMP3:picture" },
    { "BMP4", "convert few.png BMP3:picture" },
    { "BMP4RunLengths", "convert few.png -type palette -compress RLE BMP3:picture" },
    { "BMP8", "convert photo.png -colors 99 -compress none BMP3:picture" },
    { "BMP8RunLengths", "convert photo.png -colors 99 -compress RLE BMP3:picture" },
    { "BMP16", "convert photo.png -define bmp:subtype=RGB565 BMP:picture", "convert photo.png", 9 },
    { "BMP16Alpha", "convert alpha.png -define bmp:subtype=ARGB4444 BMP:picture", "convert alpha.png", 17 },
    { "BMP24", "convert photo.png BMP3:picture" },
    { "BMP32", "convert alpha.png BMP:picture" },
    { "BMPofOS2", "pngtopam few.png | ppmtobmp -os2 >picture", "convert few.png" },
    { "PlainBits", "convert bits.png -compress none PBM:picture" },
    { "PlainGrey", "convert grey.png -compress none PGM:picture" },
    { "PlainColors16", "convert photo.png -evaluate multiply 0.7 -depth 16 -compress none PPM:picture" },
    { "RawBits", "convert bits.png PBM:picture" },
    { "RawGrey", "convert grey.png PGM:picture" },
    { "RawColors", "convert photo.png PPM:picture" },
    { "RawColors16", "convert photo.png -evaluate multiply 0.7 -depth 16 PPM:picture" },
    { "RawFewLevels", "pngtopam photo.png | pamdepth 15 >picture", "convert picture", 0.01 },
    { "RawManyLevels", "pngtopam photo.png | pamdepth 1000 >picture", "convert picture", 0.01 },
    { "PAM", "convert alpha.png PAM:picture" },
    { "PAM16", "convert grey.png -evaluate multiply 0.7 -depth 16 PAM:picture" },
    { "PFM", "convert photo.png -endian LSB PFM:picture" },
    { "PFMBigEndian", "convert grey.png -endian MSB PFM:picture" },
    // Radiance holds linear light, which is shown with a fixed gamma.
    { "HDR", "convert photo.png HDR:picture", "convert picture -set colorspace sRGB -evaluate pow 0.45454545",
        0.05 },
    { "XPMofFewColors", "convert few.png XPM:picture" },
    { "XPMofManyColors", "convert photo.png -transparent '#000' XPM:picture" },
    { "XBM", "convert bits.png XBM:picture" },
    { "SGI", "convert photo.png -compress none SGI:picture" },
    { "SGIRunLengths", "convert alpha.png -compress RLE SGI:picture" },
    { "SGI16", "convert photo.png -evaluate multiply 0.7 -depth 16 -compress none SGI:picture" },
    { "SGI16RunLengths", "convert grey.png -evaluate multiply 0.7 -depth 16 -compress RLE SGI:picture" },
    { "TGA", "convert alpha.png TGA:picture", "convert TGA:picture -auto-orient" },
    { "TGARunLengths", "convert photo.png -compress RLE TGA:picture", "convert TGA:picture -auto-orient" },
    { "TGAofColorMap", "pngtopam few.png | pamtotga -cmap >picture", "convert few.png" },
    { "TGAofColorMap15", "pngtopam few.png | pamtotga -cmap16 >picture", "convert few.png", 9 },
    { "TGAGrey", "pngtopam grey.png | pamtotga -mono >picture", "convert grey.png" },
};

class MadeFileTest : public testing::TestWithParam<Made> {
protected:
    static void SetUpTestSuite() { s_folder = std::make_unique<PictureFolder>(); }
    static void TearDownTestSuite() { s_folder.reset(); }
    static inline std::unique_ptr<PictureFolder> s_folder;
};

TEST_P(MadeFileTest, showsTheSameElsewhere)
{
    auto image = loadBytes(s_folder->make(GetParam().command, "picture"));
    EXPECT_EQ(image->failure(), "");
    EXPECT_LE(difference(pixelsOf(*image), referencePixels(*s_folder, GetParam().reference)),
        GetParam().tolerance + 0.003);
}

INSTANTIATE_TEST_SUITE_P(BitmapFormats, MadeFileTest, testing::ValuesIn(madeFiles),
    [](const auto &info) { return std::string(info.param.name); });

} // namespace
