#include "SystemImageDestination.h"
#include "FileDescriptor.h"
#include "pictures.h"
#include "systemImages.h"

#include <cmath>

#include <fcntl.h>

namespace {

OutputPicture::Frame frameOf(const QImage &image)
{
    return {image.size(), [image](int top, int count) { return image.copy(0, top, image.width(), count); }};
}

// No two corners alike, higher than a band, and few enough colours for a palette.
QImage madeImage(QSize size, bool hasAlpha)
{
    QImage image(size, QImage::Format_RGBA8888);
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x) {
            const int alpha = hasAlpha && y < size.height() / 3 ? x < size.width() / 2 ? 0 : 204 : 255;
            image.setPixelColor(
                x, y, QColor(40 + 8 * x / size.width() * 20, 60 + 8 * y / size.height() * 15, 90, alpha));
        }
    }
    return image;
}

Pixels samplesOf(const QImage &image)
{
    Pixels pixels{{image.width(), image.height()}, {}};
    for (qsizetype i = 0; i < image.sizeInBytes(); ++i)
        pixels.samples.push_back(image.constBits()[i] / 255.0f);
    return pixels;
}

struct Written {
    const char *type;
    const char *extension;
    double tolerance = 0.1; // in 255ths
    EncoderOptions options = {};
    const char *judge = "convert FILE";
};

class SystemImageDestinationTest : public testing::TestWithParam<Written> {
protected:
    static void SetUpTestSuite() { installSystemImages(); }

    static void write(const OutputPicture &picture, const Written &format, const std::filesystem::path &to)
    {
        const FileDescriptor file(open(to.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0600));
        SystemImageDestination::ofType(format.type).write(picture, format.options, file);
    }

    std::string write(const OutputPicture &picture, const Written &format) const
    {
        const std::string name = std::string("written.") + format.extension;
        write(picture, format, folder / name);
        return name;
    }

    Pixels judged(const OutputPicture &picture, const Written &format) const
    {
        std::string command = format.judge;
        return referencePixels(folder, command.replace(command.find("FILE"), 4, write(picture, format)));
    }

    PictureFolder folder;
};

TEST_P(SystemImageDestinationTest, WritesWhatOtherProgramsRead)
{
    const auto &destination = SystemImageDestination::ofType(GetParam().type);
    for (const QSize size : {QSize(97, 150), QSize(1, 1)}) {
        for (const bool hasAlpha : {false, true}) {
            if (hasAlpha && !destination.holds(SystemImageDestination::Alpha))
                continue;
            if (GetParam().extension == std::string("pict") && (hasAlpha || size.width() == 1))
                continue; // the judge misreads even its own
            const QImage image = madeImage(size, hasAlpha);
            const Pixels found = judged({.frames = {frameOf(image)}, .hasAlpha = hasAlpha}, GetParam());
            Pixels wanted = samplesOf(image);
            for (size_t i = 0; i < wanted.samples.size(); i += 4) {
                if (GetParam().extension == std::string("gif"))
                    wanted.samples[i + 3] = std::round(wanted.samples[i + 3]);
            }
            EXPECT_LE(difference(found, wanted), GetParam().tolerance) << size.width() << ' ' << hasAlpha;
        }
    }
}

TEST_P(SystemImageDestinationTest, FailsWhenTheDiskTakesNoMore)
{
    const OutputPicture picture{.frames = {frameOf(madeImage({67, 150}, false))}};
    EXPECT_THAT(
        [&] {
            write(picture, {GetParam().type, ""}, "/dev/full");
        },
        testing::Throws<std::runtime_error>());
}

using enum EncoderOptions::Compression;
INSTANTIATE_TEST_SUITE_P(Formats, SystemImageDestinationTest,
    testing::Values(Written{"com.microsoft.bmp", "bmp"}, Written{"com.compuserve.gif", "gif", 2},
        Written{"public.heif", "heic", 30, {},
            "heif-convert --quiet FILE heif.png >/dev/null && convert heif.png"},
        Written{"public.jpeg", "jpg", 6, {.quality = 0.98}},
        Written{"public.jpeg-2000", "jp2", 0.1, {.quality = 1}}, Written{"public.jpeg-2000", "jp2", 30},
        Written{"com.ilm.openexr-image", "exr", 1, {},
            "ffmpeg -v error -y -i FILE -pix_fmt rgba64 a.png"
            " && convert a.png -channel RGB -fx 'a>0?u/a:0' b.png >log"
            " && convert b.png -set colorspace RGB -colorspace sRGB"},
        Written{"com.adobe.photoshop-image", "psd", 0.1, {}, "convert FILE -delete 0--2"},
        Written{"com.apple.pict", "pict"}, Written{"public.png", "png"},
        Written{"public.png", "png", 0.1, {.isInterlaced = true}}, Written{"com.sgi.sgi-image", "sgi"},
        Written{"com.truevision.tga-image", "tga", 0.1, {}, "convert FILE -auto-orient"},
        Written{"public.tiff", "tiff"}, Written{"public.tiff", "tiff", 0.1, {.compression = PackBits}}),
    [](const auto &info) { return info.param.extension + std::to_string(info.index); });

TEST_F(SystemImageDestinationTest, WritesAWidePICTInSeveralParts)
{
    const QImage image = madeImage({4300, 9}, false);
    const Written format{"com.apple.pict", "pict"};
    EXPECT_LE(difference(judged({.frames = {frameOf(image)}}, format), samplesOf(image)), 0.1);
}

TEST_F(SystemImageDestinationTest, WritesAPICTThatIsReadBack)
{
    for (const QSize size : {QSize(2, 2), QSize(67, 15), QSize(4089, 3)}) {
        for (const bool hasAlpha : {false, true}) {
            const QImage image = madeImage(size, hasAlpha);
            const QByteArray file = SystemImageDestination::ofType("com.apple.pict")
                                        .encode({.frames = {frameOf(image)}, .hasAlpha = hasAlpha}, {});
            EXPECT_LE(difference(pixelsOf(*loadBytes(file.toStdString())), samplesOf(image)), 0.1)
                << size.width();
        }
    }
}

TEST_F(SystemImageDestinationTest, TurnsAHEIFByItsContainer)
{
    const QImage image = madeImage({67, 91}, false);
    image.save((folder / "stored.png").c_str());
    const char *const names[] = {"TopLeft", "TopRight", "BottomRight", "BottomLeft", "LeftTop", "RightTop",
        "RightBottom", "LeftBottom"};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        OutputPicture picture{.frames = {frameOf(image)}};
        picture.frames[0].orientation = orientation;
        const auto read =
            loadBytes(SystemImageDestination::ofType("public.heif").encode(picture, {}).toStdString());
        const std::string turned =
            std::string("convert stored.png -orient ") + names[orientation - 1] + " -auto-orient";
        EXPECT_LE(difference(pixelsOf(*read), referencePixels(folder, turned)), 30) << orientation;
    }
}

TEST_F(SystemImageDestinationTest, KeepsTheFramesOfAnAnimationAndTheirDelays)
{
    const QImage first = madeImage({30, 20}, true);
    const QImage second = first.mirrored();
    OutputPicture picture{.frames = {frameOf(first), frameOf(second)}, .hasAlpha = true};
    picture.frames[0].delay = 0.25;
    picture.frames[1].delay = 2;
    const std::string name = write(picture, {"public.png", "png"});
    EXPECT_EQ(
        output("ffprobe -v error -show_entries packet=duration_time -of csv=p=0 " + quoted(folder / name)),
        "0.250000\n2.000000\n");
    EXPECT_LE(difference(pixelsOf(*loadBytes(readFile(folder / name)), 1), samplesOf(second)), 0.1);
}

// The names of inks, and a title in a type that came later.
TEST_F(SystemImageDestinationTest, LeavesTagsOutOfATIFFThatItCantHold)
{
    const QByteArray exif("II*\0\x8\0\0\0\2\0"
                          "\x4D\1\2\0\4\0\0\0Cya\0"
                          "\x9B\x9C\x10\0\2\0\0\0\x26\0\0\0\0\0\0\0"
                          "0123456789ABCDEF",
        54);
    const QImage image = madeImage({9, 9}, false);
    const OutputPicture picture{.frames = {frameOf(image)}, .exif = exif};
    EXPECT_LE(difference(judged(picture, {"public.tiff", "tiff"}), samplesOf(image)), 0.1);
}

TEST_F(SystemImageDestinationTest, RefusesWhatItCantWrite)
{
    const auto &jpeg = SystemImageDestination::ofType("public.jpeg");
    EXPECT_THROW(jpeg.encode(QImage()), std::runtime_error);
    EXPECT_THROW(SystemImageDestination::ofType("com.sgi.sgi-image").encode(madeImage({66000, 1}, false)),
        std::runtime_error);
    EXPECT_THROW(SystemImageDestination::ofType("public.text"), std::runtime_error);
}

} // namespace

// The encoder of HEIF loses its parameters with every picture.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libx265";
}
