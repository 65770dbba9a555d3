#include "MadeFileTest.h"

#include "Frame.h"
#include "TIFFHandle.h"
#include "pageOrientations.h"

using namespace KXImageIO;

namespace {

const Made madeFiles[] = {
    {"Strips", "convert photo.png -compress none TIFF:picture"},
    {"Bits", "convert bits.png -type bilevel -compress group4 TIFF:picture"},
    {"BitsInTiles",
        "convert bits.png -type bilevel -compress none TIFF:strips && tiffcp -t -w 16 -l 16 strips picture"},
    {"TwelveBits", "convert photo.png -resize 60 -depth 12 TIFF:picture"},
    {"SixteenBitsInPlanes", "convert photo.png -resize 60 -depth 16 -interlace plane TIFF:picture"},
    {"ThirtyTwoBits", "convert photo.png -resize 60 -depth 32 TIFF:picture"},
    {"Floats", "convert photo.png -define quantum:format=floating-point -depth 32 TIFF:picture",
        "convert photo.png"},
    {"HalfFloatsInTiles",
        "convert photo.png -define quantum:format=floating-point -depth 16 TIFF:strips"
        " && tiffcp -c zip:3 -t -w 16 -l 16 strips picture",
        "convert photo.png", 0.1},
    {"TilesOfPlanes", "convert photo.png TIFF:strips && tiffcp -p separate -t -w 16 -l 16 strips picture"},
    {"WhiteIsZero", "convert grey.png -define quantum:polarity=min-is-white -depth 16 TIFF:picture"},
    {"Palette", "convert few.png -type palette TIFF:strips && tiffcp -t -w 16 -l 16 strips picture",
        "convert picture", 1},
    {"Alpha", "convert alpha.png TIFF:picture"},
    {"GreyWithAlpha", "convert alpha.png -colorspace gray TIFF:picture"},
    // Dark colours lose their lower bits to a thin alpha.
    {"ColorsMultipliedByAlpha", "convert alpha.png -define tiff:alpha=associated TIFF:picture",
        "convert picture", 0.5},
    {"JPEG", "convert photo.png TIFF:strips && tiffcp -c jpeg -t -w 16 -l 16 strips picture"},
    {"YCbCr", "convert photo.png -colorspace YCbCr TIFF:picture",
        "tiff2rgba picture colors && convert colors"},
    {"CMYK", "convert photo.png -colorspace CMYK TIFF:picture",
        "convert picture -channel CMYK -separate +channel -set colorspace sRGB -channel RGBA -combine",
        0.001},
    // Strong colours are at the edge of what a screen shows, where each program rounds in its own way.
    {"Lab", "convert photo.png -modulate 100,20 TIFF:rgb && tificc -i*sRGB -o*Lab4 -t1 rgb picture",
        "convert photo.png -modulate 100,20", 4},
    {"Lab16", "convert photo.png -modulate 100,20 -colorspace Lab -depth 16 TIFF:picture",
        "convert picture -colorspace sRGB", 1},
    {"BigFile", "convert photo.png TIFF:small && tiffcp -8 -B small picture"},
};

INSTANTIATE_TEST_SUITE_P(TIFF, MadeFileTest, testing::ValuesIn(madeFiles),
    [](const auto &info) { return std::string(info.param.name); });

TEST(TIFFImageSourceTest, readsNoLayersOfPhotoshop)
{
    const PictureFolder folder;
    folder.make("convert photo.png TIFF:picture", "picture");
    const std::vector<uint8_t> layers(1 << 20);
    const TIFFHandle tiff(TIFFOpen((folder / "picture").c_str(), "r+"));
    TIFFSetField(tiff.get(), TIFFTAG_IMAGESOURCEDATA, uint32_t(layers.size()), layers.data());
    ASSERT_TRUE(TIFFRewriteDirectory(tiff.get()));
    EXPECT_LT(bytesReadOf(folder / "picture"), 99'000);
    const auto image = loadFile(folder / "picture");
    EXPECT_EQ(image->size(), (KXSize{37, 23}));
    EXPECT_TRUE(image->metadata().getTag(Metadata::ImageIO, Metadata::Layers));
}

TEST(TIFFImageSourceTest, showsAllPagesButNoMasksAndReducedCopies)
{
    const PictureFolder folder;
    const auto image =
        loadBytes(folder.make("convert photo.png grey.png bits.png alpha.png TIFF:picture"
                              " && tiffset -d 0 -s 274 3 picture"
                              " && tiffset -d 1 -s 254 1 picture && tiffset -d 2 -s 254 4 picture"
                              " && tiffset -d 3 -s 274 6 picture",
            "picture"));
    ASSERT_EQ(image->frames().size(), 2u);
    EXPECT_EQ(image->frames()[0]->calcOrientation(), 3);
    EXPECT_EQ(image->frames()[1]->calcOrientation(), 6);
    EXPECT_LE(difference(pixelsOf(*image, 1), referencePixels(folder, "convert alpha.png")), 0.01);
}

TEST(TIFFImageSourceTest, tellsHowThePagesLieThatItShows)
{
    const PictureFolder folder;
    const auto image = loadBytes(folder.make(
        "convert photo.png grey.png alpha.png -compress none TIFF:picture && tiffset -d 0 -s 258 40 picture"
        " && tiffset -d 0 -s 274 3 picture && tiffset -d 2 -s 274 6 picture",
        "picture"));
    ASSERT_EQ(image->frames().size(), 2u);
    EXPECT_EQ(image->frames().front()->calcOrientation(), 1);
    EXPECT_TRUE(image->sequence().lacksFrames());
    EXPECT_EQ(pageOrientations(image->metadata()), (std::vector{1, 6}));
}

TEST(TIFFImageSourceTest, leavesLostStripsBlack)
{
    const PictureFolder folder;
    std::string file =
        folder.make("convert photo.png -define tiff:rows-per-strip=4 -compress zip TIFF:picture", "picture");
    constexpr size_t firstStrip = 8;
    file.replace(firstStrip, 8, 8, '\xff');
    const auto image = loadBytes(file);
    EXPECT_TRUE(image->frames().at(0)->getCompositeLayer({})->isComplete());
    const Pixels expected =
        referencePixels(folder, "convert photo.png -fill black -draw 'rectangle 0,0 36,3'");
    EXPECT_LE(difference(pixelsOf(*image), expected), 0.01);
}

TEST(TIFFImageSourceTest, keepsTheAlphaBesideAShortIndex)
{
    const TempFolder folder;
    const std::string path = folder / "picture";
    {
        const TIFFHandle tiff(TIFFOpen(path.c_str(), "w"));
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, 2);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 4);
        TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, 2);
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_PALETTE);
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, 1, &alpha);
        uint16_t colors[16] = {0, 0xFFFF};
        TIFFSetField(tiff.get(), TIFFTAG_COLORMAP, colors, colors, colors);
        uint8_t pixels[] = {0x1F, 0x16};
        TIFFWriteScanline(tiff.get(), pixels, 0, 0);
    }
    EXPECT_THAT(pixelsOf(*loadBytes(readFile(path))).samples,
        testing::Pointwise(testing::FloatNear(0.001f), {1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 0.4f}));
}

TEST(TIFFImageSourceTest, readsTheMetadataOfBigFiles)
{
    const TempFolder folder;
    const std::string path = folder / "picture";
    {
        const TIFFHandle tiff(TIFFOpen(path.c_str(), "w8b"));
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, 1);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
        TIFFSetField(tiff.get(), TIFFTAG_ARTIST, "Somebody with a long name");
        TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_LEFTBOT);
        uint8_t pixel = 0;
        TIFFWriteScanline(tiff.get(), &pixel, 0, 0);
        TIFFWriteDirectory(tiff.get());

        uint64_t exif = 0;
        TIFFCreateEXIFDirectory(tiff.get());
        TIFFSetField(tiff.get(), EXIFTAG_FOCALLENGTH, 35.0);
        TIFFWriteCustomDirectory(tiff.get(), &exif);
        TIFFSetDirectory(tiff.get(), 0);
        TIFFSetField(tiff.get(), TIFFTAG_EXIFIFD, exif);
        TIFFRewriteDirectory(tiff.get());
    }
    const auto image = loadBytes(readFile(path));
    EXPECT_EQ(image->calcOrientation(), 8);
    EXPECT_EQ(image->metadata().getTag(Metadata::Image, TIFFTAG_ARTIST)->text(), "Somebody with a long name");
    EXPECT_EQ(image->metadata().getTag(Metadata::Exif, EXIFTAG_FOCALLENGTH)->real(), 35);
}

} // namespace
