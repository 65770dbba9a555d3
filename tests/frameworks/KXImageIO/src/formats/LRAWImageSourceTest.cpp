#include "pictures.h"
#include "rawPicture.h"

using namespace KXImageIO;

namespace {

enum Channel { Red, Green, Blue };

class LRAWImageSourceTest : public testing::Test {
protected:
    std::shared_ptr<Image> load(ReadingQuality quality)
    {
        auto image = std::make_shared<Image>(m_folder / "raw.dng");
        image->setQuality(quality);
        image->reload();
        EXPECT_EQ(image->failure(), "");
        EXPECT_EQ(image->size(), (KXSize{120, 80}));
        EXPECT_EQ(image->getImageUTI(), "public.camera-raw-image.vosk");
        EXPECT_EQ(image->calcOrientation(), 6);
        return image;
    }

    // The strongest colour at a point of the middle row.
    static Channel colorAt(const Image &image, int x)
    {
        const Pixels pixels = pixelsOf(image);
        const auto *pixel = &pixels.samples[size_t(pixels.size.height / 2 * pixels.size.width + x) * 4];
        return Channel(std::max_element(pixel, pixel + 3) - pixel);
    }

    TempFolder m_folder;
};

TEST_F(LRAWImageSourceTest, servesThePreviewUntilFullQualityIsWanted)
{
    writeRawPicture(m_folder / "raw.dng");
    EXPECT_EQ(colorAt(*load(ReadingQuality::Thumbnail), 20), Green);
    EXPECT_EQ(colorAt(*load(ReadingQuality::Default), 20), Green);
    const auto developed = load(ReadingQuality::Full);
    EXPECT_EQ(colorAt(*developed, 20), Red);
    EXPECT_EQ(colorAt(*developed, 100), Blue);
}

TEST_F(LRAWImageSourceTest, developsWhatHasNoPreview)
{
    writeRawPicture(m_folder / "raw.dng", false);
    EXPECT_EQ(colorAt(*load(ReadingQuality::Default), 20), Red);

    const auto thumbnail = Image(m_folder / "raw.dng").thumbnailOfSize({30, 30}, ReadingQuality::Thumbnail);
    thumbnail->reload();
    EXPECT_EQ(thumbnail->size(), (KXSize{120, 80}));
    EXPECT_EQ(pixelsOf(*thumbnail).size, (KXSize{30, 20}));
    EXPECT_EQ(colorAt(*thumbnail, 25), Blue);
}

TEST_F(LRAWImageSourceTest, readsFilesInMemory)
{
    writeRawPicture(m_folder / "raw.dng");
    EXPECT_EQ(loadBytes(readFile(m_folder / "raw.dng"))->getImageUTI(), "public.camera-raw-image.vosk");
}

TEST_F(LRAWImageSourceTest, leavesScansToTIFF)
{
    const PictureFolder pictures;
    const std::string scan = pictures.make(
        "convert grey.png -depth 16 -compress none scan.tif && exiftool -q -Make=Nikon scan.tif", "scan.tif");
    EXPECT_EQ(loadBytes(scan)->getImageUTI(), "public.tiff");
}

} // namespace
