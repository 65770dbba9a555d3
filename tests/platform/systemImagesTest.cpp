#include "systemImages.h"
#include "MemoryFile.h"
#include "SystemImageSource.h"
#include "support.h"

#include <cmath>
#include <cstring>
#include <span>

using namespace KXImageIO;

namespace {

std::span<const uint8_t> bytesOf(const std::string &text)
{
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

// A file as the library opens it.
struct Opened {
    explicit Opened(std::string bytes)
        : bytes(std::move(bytes))
        , stream(bytesOf(this->bytes))
    {
        installSystemImages();
        source = SystemImageSource::open({}, stream);
    }

    std::string bytes;
    MemoryFile stream;
    std::unique_ptr<SystemImageSource> source;
};

double sample(const SystemImageSource::Picture &picture, size_t index)
{
    if (picture.format.type == BitmapType::UInt8)
        return picture.pixels[index] / 255.0;
    uint16_t value;
    std::memcpy(&value, picture.pixels.data() + index * 2, 2);
    return value / 65535.0;
}

// ImageMagick's name for the samples of a layer.
std::string channels(const LayerFormat &format)
{
    if (format.colorModel == ColorModel::CMYK)
        return "cmyk";
    const std::string colors = format.colorModel == ColorModel::Grey ? "gray" : "rgb";
    return format.alpha ? colors + "a" : colors;
}

struct Case {
    std::string name;
    std::string type;
    std::string make; // from picture.png, which has soft edges of alpha and 16 bits
    std::string decode; // to decoded.miff
    double tolerance = 0.6 / 255;
};

void PrintTo(const Case &value, std::ostream *out)
{
    *out << value.name;
}

class SystemImages : public testing::TestWithParam<Case> {
protected:
    void SetUp() override
    {
        run("convert -size 61x47 gradient:red-blue -swirl 90 -depth 16"
            " \\( -size 61x47 radial-gradient:white-'#0000' -alpha extract \\)"
            " -compose copy-opacity -composite picture.png");
    }
    std::string run(const std::string &command)
    {
        return output("cd " + quoted(folder.path()) + " && " + command);
    }

    TempFolder folder;
};

} // namespace

TEST_P(SystemImages, AreDecodedAsOthersDo)
{
    run(GetParam().make);
    Opened file(readFile(folder / "file"));
    ASSERT_TRUE(file.source);
    EXPECT_EQ(file.source->type(), GetParam().type);

    run(GetParam().decode);
    const int count = std::stoi(run("identify -format '%n\\n' decoded.miff | head -1"));
    ASSERT_EQ(file.source->count(), count);
    for (int i = 0; i < count; ++i) {
        const auto picture = file.source->picture(i, {}, {});
        const std::string frame = "decoded.miff[" + std::to_string(i) + "]";
        EXPECT_EQ(std::to_string(picture.size.width) + "x" + std::to_string(picture.size.height),
            run("identify -format '%wx%h' '" + frame + "'"));
        run("convert '" + frame + "' -depth 16 -endian LSB " + channels(picture.format) + ":raw");
        const std::string raw = readFile(folder / "raw");
        ASSERT_EQ(raw.size(), size_t(picture.size.area() * picture.format.planes * 2));

        double largest = 0;
        for (size_t s = 0; s < raw.size() / 2; ++s) {
            uint16_t expected;
            std::memcpy(&expected, raw.data() + s * 2, 2);
            // The colour of transparent pixels is nobody's concern.
            const size_t alpha = s - s % picture.format.planes + picture.format.planes - 1;
            const double weight = picture.format.alpha ? sample(picture, alpha) : 1;
            largest = std::max(largest, std::abs(sample(picture, s) - expected / 65535.0) * weight);
        }
        EXPECT_LE(largest, GetParam().tolerance) << "frame " << i;
    }
}

static std::string byImageMagick(const std::string &file)
{
    return "convert " + file + " decoded.miff";
}

static const std::string ByHeifConvert = "heif-convert file d.png && convert d.png decoded.miff";

static std::string byOpenJPEG(const std::string &name)
{
    return "mv file " + name + " && opj_decompress -i " + name + " -o d.png && convert d.png decoded.miff";
}

INSTANTIATE_TEST_SUITE_P(Formats, SystemImages,
    testing::Values(Case{"gif", "com.compuserve.gif",
                        "convert -delay 7 picture.png \\( picture.png -crop 30x20+5+9 -negate \\)"
                        " \\( picture.png -crop 9x9+1+1 \\) -dispose previous gif:file",
                        byImageMagick("gif:file -coalesce")},
        Case{"ico", "com.microsoft.ico", "convert picture.png \\( picture.png -resize 50% \\) ico:file",
            byImageMagick("ico:file"), 1.1 / 255},
        Case{"heic", "public.heic", "convert picture.png -alpha off p.png && heif-enc -q 90 -o file p.png",
            ByHeifConvert},
        Case{"heicAlpha", "public.heic", "heif-enc -q 90 -o file picture.png", ByHeifConvert},
        Case{"heic10", "public.heic", "heif-enc -b 10 -q 90 -o file picture.png", ByHeifConvert},
        Case{"heic12", "public.heic", "heif-enc -b 12 -q 90 -o file picture.png", ByHeifConvert},
        Case{"jp2", "public.jpeg-2000", "opj_compress -i picture.png -o f.jp2 && mv f.jp2 file",
            byOpenJPEG("f.jp2")},
        Case{"jp2Lossy", "public.jpeg-2000",
            "convert picture.png -alpha off -depth 8 p.png && opj_compress -r 10 -i p.png -o f.jp2 && mv "
            "f.jp2 file",
            byOpenJPEG("f.jp2")},
        Case{"j2kGrey", "public.jpeg-2000",
            "convert picture.png -alpha off -colorspace gray -depth 8 p.png"
            " && opj_compress -i p.png -o f.j2k && mv f.j2k file",
            byOpenJPEG("f.j2k")},
        Case{"jp2Subsampled", "public.jpeg-2000",
            "head -c 3600 picture.png > p.yuv && opj_compress -F 60,40,3,8,u@1x1:2x2:2x2 -i p.yuv -o f.jp2 "
            "&& mv f.jp2 file",
            byOpenJPEG("f.jp2"), 1.1 / 255},
        Case{"psdRGB16", "com.adobe.photoshop-image", "convert picture.png -alpha off psd:file",
            byImageMagick("'psd:file[0]'")},
        Case{"psdGrey8", "com.adobe.photoshop-image",
            "convert picture.png -alpha off -colorspace gray -depth 8 -compress none psd:file",
            byImageMagick("'psd:file[0]'")},
        Case{"psdAlpha", "com.adobe.photoshop-image",
            "convert \\( picture.png -background white -flatten \\) \\( picture.png -alpha extract \\)"
            " -compose copy-opacity -composite -depth 8 psd:file",
            byImageMagick("picture.png"), 1.6 / 255},
        Case{"psdCMYK", "com.adobe.photoshop-image",
            "convert picture.png -alpha off -depth 8 -colorspace cmyk -compress rle psd:file",
            byImageMagick("'psd:file[0]'")},
        Case{"psdLarge", "com.adobe.photoshop-image", "convert picture.png -alpha off -compress rle psb:file",
            byImageMagick("'psb:file[0]'")}),
    [](const auto &info) { return info.param.name; });
