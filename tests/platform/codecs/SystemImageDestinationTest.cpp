#include "SystemImageDestination.h"
#include "support.h"

#include <exiv2/exiv2.hpp>

#include <QColorSpace>

namespace {

class SystemImageDestinationTest : public testing::TestWithParam<const char *> {
protected:
    // The upper half is clear where a format allows that.
    static QImage makeImage(QSize size, QImage::Format format)
    {
        QImage image(size, format);
        image.fill(Qt::red);
        for (int y = 0; y < size.height() / 2 && image.hasAlphaChannel(); ++y) {
            for (int x = 0; x < size.width(); ++x)
                image.setPixelColor(x, y, QColor(0, 0, 255, 51));
        }
        image.setDotsPerMeterX(11811); // 300 an inch
        image.setDotsPerMeterY(11811);
        image.setColorSpace(QColorSpace::AdobeRgb);
        return image;
    }

    std::string write(const QByteArray &bytes) const
    {
        writeFile(folder / "a", bytes.toStdString());
        return quoted(folder / "a");
    }

    TempFolder folder;
};

TEST_P(SystemImageDestinationTest, WritesWhatOtherProgramsRead)
{
    Exiv2::ExifData exif;
    exif["Exif.Image.Orientation"] = uint16_t(6);
    exif["Exif.Photo.LensModel"] = "Glass";
    Exiv2::IptcData iptc;
    iptc["Iptc.Application2.Keywords"] = "sea";
    Exiv2::XmpData xmp;
    xmp["Xmp.xmp.Rating"] = "4";
    const std::string file = write(SystemImageDestination::withMetadata(
        SystemImageDestination::encode({makeImage({30, 20}, QImage::Format_RGB32)}, GetParam(), 0.9), exif,
        iptc, xmp));
    EXPECT_EQ(output("identify -units PixelsPerInch -format '%w %h %[fx:round(resolution.x)]' " + file),
        "30 20 300");
    EXPECT_EQ(output("exiftool -s3 -n -Orientation -LensModel -Keywords -Rating -ProfileDescription " + file),
        "6\nGlass\nsea\n4\nAdobe RGB\n");
}

INSTANTIATE_TEST_SUITE_P(
    Types, SystemImageDestinationTest, testing::Values("public.jpeg", "public.png", "public.tiff"));

TEST_F(SystemImageDestinationTest, WritesPagesWithAlphaAndSixteenBits)
{
    const std::string file = write(SystemImageDestination::encode(
        {makeImage({30, 20}, QImage::Format_RGBA64), makeImage({8, 10}, QImage::Format_ARGB32_Premultiplied)},
        "public.tiff"));
    EXPECT_EQ(output("identify -format '%w %h %z %[pixel:p{1,1}]\n' " + file),
        "30 20 16 srgba(0,0,255,0.2)\n8 10 8 srgba(0,0,255,0.2)\n");
}

TEST_F(SystemImageDestinationTest, RefusesWhatItCantWrite)
{
    EXPECT_THROW(SystemImageDestination::encode({}, "public.png"), std::runtime_error);
    EXPECT_THROW(SystemImageDestination::encode({QImage()}, "public.png"), std::runtime_error);
    EXPECT_THROW(SystemImageDestination::encode({makeImage({3, 2}, QImage::Format_RGB32)}, "public.text"),
        std::runtime_error);
}

} // namespace
