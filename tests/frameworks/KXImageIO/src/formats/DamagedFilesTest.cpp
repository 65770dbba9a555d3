#include "pictures.h"

#include <random>

using namespace KXImageIO;

// No single block of memory may be larger than this, whatever a file claims.
extern "C" const char *__asan_default_options();
extern "C" const char *__asan_default_options()
{
    return "max_allocation_size_mb=600";
}

namespace {

struct Maker {
    const char *name;
    const char *command; // makes the file "picture"
};

void PrintTo(const Maker &maker, std::ostream *out)
{
    *out << maker.name;
}

// One row for every way in which a format stores pixels.
const Maker makers[] = {
    {"JPEG", "convert photo.png JPG:picture && exiftool -q -Artist=me -XMP:Title=a -IPTC:City=b picture"},
    {"JPEGinPasses", "convert photo.png -interlace JPEG JPG:picture"},
    {"JPEGinks", "convert photo.png -colorspace CMYK JPG:picture"},
    {"PNG", "convert alpha.png -set comment text PNG:picture"},
    {"PNGinterlaced", "convert photo.png -interlace PNG PNG:picture"},
    {"PNGpalette", "convert few.png -type palette PNG8:picture"},
    {"BMP", "convert photo.png BMP3:picture"},
    {"BMPwithColorMap", "convert photo.png -colors 99 -compress none BMP3:picture"},
    {"BMPwithRunLengths", "convert few.png -type palette -compress RLE BMP3:picture"},
    {"BMPwithMasks", "convert alpha.png BMP:picture"},
    {"PlainBits", "convert bits.png -compress none PBM:picture"},
    {"PlainColors", "convert photo.png -compress none PPM:picture"},
    {"RawColors", "convert photo.png PPM:picture"},
    {"PAM", "convert alpha.png -depth 16 PAM:picture"},
    {"PFM", "convert photo.png PFM:picture"},
    {"HDR", "convert photo.png HDR:picture"},
    {"XPM", "convert few.png XPM:picture"},
    {"XBM", "convert bits.png XBM:picture"},
    {"Koala", "{ printf '\\000\\140'; head -c 10001 /dev/zero | tr '\\000' '\\033'; } >picture"},
    {"SGI", "convert photo.png -compress none SGI:picture"},
    {"SGIwithRunLengths", "convert alpha.png -compress RLE SGI:picture"},
    {"TGA", "convert alpha.png TGA:picture"},
    {"TGAwithRunLengths", "convert photo.png -compress RLE TGA:picture"},
    {"TGAwithColorMap", "pngtopam few.png | pamtotga -cmap >picture"},
    {"TIFF", "convert photo.png -compress zip TIFF:picture"},
    {"TIFFinTilesOfPlanes",
        "convert photo.png TIFF:strips && tiffcp -p separate -t -w 16 -l 16 strips picture"},
    {"TIFFwithPalette", "convert few.png -type palette TIFF:picture"},
    {"TIFFofYCbCr", "convert photo.png -colorspace YCbCr -compress lzw TIFF:picture"},
    {"TIFFwithJPEG", "convert photo.png TIFF:strips && tiffcp -8 -c jpeg strips picture"},
    {"EXR", "convert photo.png EXR:picture"},
    {"EXRinTiles", "convert photo.png EXR:rows.exr && exrmaketiled -t 8 8 -z piz rows.exr picture"},
    {"CameraRaw", "cp raw.dng picture"},
};

// The sanitizers and the test's time limit judge what happens on the way.
void expectAnOutcome(const std::string &bytes)
{
    constexpr int64_t fewPixels = 1 << 20;
    auto image = loadBytes(bytes);
    EXPECT_THAT(image->state(), testing::AnyOf(Image::State::Loaded, Image::State::Failed));
    if (image->size().area() < fewPixels)
        pixelsOf(*image);
}

class DamagedFilesTest : public testing::TestWithParam<Maker> {
protected:
    void SetUp() override
    {
        m_file = PictureFolder().make(GetParam().command, "picture");
        ASSERT_EQ(loadBytes(m_file)->failure(), "");
    }

    std::string m_file;
};

TEST_P(DamagedFilesTest, survivesAnyEnd)
{
    constexpr size_t cuts = 50;
    for (size_t i = 0; i < cuts; ++i)
        expectAnOutcome(m_file.substr(0, m_file.size() * i / cuts));
}

TEST_P(DamagedFilesTest, survivesWrongBytes)
{
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
        std::string damaged = m_file;
        // Every other time in the header, where it hurts most.
        const size_t range = i % 2 == 0 ? damaged.size() : std::min<size_t>(damaged.size(), 64);
        for (int flips = 0; flips < 3; ++flips)
            damaged[random() % range] = char(random());
        expectAnOutcome(damaged);
    }
}

INSTANTIATE_TEST_SUITE_P(Formats, DamagedFilesTest, testing::ValuesIn(makers),
    [](const auto &info) { return std::string(info.param.name); });

} // namespace
