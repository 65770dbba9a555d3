/*
 * Makes pictures for the tests, loads them in several ways and reduces them to numbers that can be
 * compared. PictureFolder holds a few source pictures, from which make() derives a file with a
 * shell command. The load functions return an Image, pixelsOf() turns a frame of it into RGBA
 * floats, and referencePixels() gets the same layout from an outside program. difference() then
 * measures how far the two are apart.
 */
#include "pictures.h"

#include "FileStream.h"
#include "Frame.h"
#include "Handle.h"
#include "ImageSource.h"
#include "ImageSourceFactory.h"
#include "rawPicture.h"

#include <cmath>
#include <cstring>

#include <lcms2.h>

using namespace KXImageIO;

PictureFolder::PictureFolder()
{
    // The order matters: the later pictures are made from photo.png, and bits.png from grey.png.
    // The fixed seed gives the same picture each time. At one bit per pixel, a row of 37 ends
    // inside its fifth byte.
    output("cd " + quoted(path())
        + " && convert -size 37x23 -seed 5 plasma:fractal -modulate 100,300 -depth 8 photo.png"
          " && convert photo.png \\( -size 37x23 gradient: \\) -compose CopyOpacity -composite -depth 8 "
          "alpha.png"
          " && convert photo.png -colorspace gray -depth 8 grey.png"
          // In a fixed pattern, since choosing colours takes ten times as long.
          " && convert photo.png -ordered-dither o4x4,2,4,2 few.png"
          " && convert grey.png -ordered-dither o4x4 bits.png");
    writeRawPicture(path() / "raw.dng");
}

std::string PictureFolder::make(const std::string &command, const std::string &file) const
{
    // The brackets keep a command with several parts together, so that none of it runs if cd
    // fails.
    output("cd " + quoted(path()) + " && (" + command + ")");
    return readFile(path() / file);
}

std::shared_ptr<Image> loadBytes(const std::string &bytes)
{
    // Without a path there is no extension to tell the format.
    auto image = std::make_shared<Image>(std::filesystem::path());
    image->reload({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()});
    return image;
}

// Loads the picture through a stream that counts. Bytes read twice count twice, and those read to
// find the right source count as well.
size_t bytesReadOf(const std::filesystem::path &file)
{
    struct CountingFile : FileStream {
        using FileStream::FileStream;
        size_t read(void *destination, size_t count) override
        {
            const size_t part = FileStream::read(destination, count);
            // What was delivered, which at the end of a file is less than what was asked for.
            bytes += part;
            return part;
        }
        size_t bytes = 0;
    };
    CountingFile stream(file);
    ImageLoadFlags flags;
    flags.path = file;
    const auto image = std::make_shared<Image>(file);
    ImageSourceFactory::imageSourceForStream(stream)->loadImage(*image, flags, stream);
    return stream.bytes;
}

std::shared_ptr<Image> loadFile(const std::filesystem::path &file)
{
    auto image = std::make_shared<Image>(file);
    image->reload();
    return image;
}

std::shared_ptr<Image> loadHeader(const std::filesystem::path &file)
{
    auto image = std::make_shared<Image>(file);
    image->loadHeader();
    return image;
}

std::shared_ptr<Image> loadThumbnail(const std::filesystem::path &file, int side)
{
    // The full image is gone after this line; the thumbnail has to load without it.
    auto image = Image(file).thumbnailOfSize({side, side}, ReadingQuality::Thumbnail);
    image->reload();
    return image;
}

Pixels pixelsOf(const Image &image, size_t frame)
{
    const auto frames = image.frames();
    // A frame that doesn't exist gives no samples, which shownColor() checks for.
    if (frame >= frames.size())
        return {};
    const auto layer = frames[frame]->getCompositeLayer({});
    Pixels pixels{layer->size(), std::vector<float>(size_t(layer->size().area()) * 4)};
    // The last argument is the length of a row in bytes: 37 pixels take 37 * 4 * 4 = 592.
    layer->copyToRGBA(
        pixels.samples.data(), KXRect(pixels.size), size_t(pixels.size.width) * 4 * sizeof(float));
    return pixels;
}

// The colour of the first pixel as an sRGB screen shows it, or -1 three times, which no colour can
// be, if there are no pixels.
std::array<int, 3> shownColor(const Image &image)
{
    using Profile = Handle<void, cmsCloseProfile>;
    const Pixels pixels = pixelsOf(image);
    if (pixels.samples.empty())
        return {-1, -1, -1};
    const auto bytes = image.frames()[0]->getCompositeLayer({})->format().profile;
    const Profile screen(cmsCreate_sRGBProfile());
    const Profile own(bytes ? cmsOpenProfileFromMem(bytes->data(), cmsUInt32Number(bytes->size())) : nullptr);
    // A picture without a usable profile counts as sRGB. The input format takes three floats, so
    // the alpha after them is not read.
    const Handle<void, cmsDeleteTransform> transform(cmsCreateTransform(own ? own.get() : screen.get(),
        TYPE_RGB_FLT, screen.get(), TYPE_RGB_8, INTENT_RELATIVE_COLORIMETRIC, 0));
    uint8_t color[3];
    cmsDoTransform(transform.get(), pixels.samples.data(), color, 1);
    return {color[0], color[1], color[2]};
}

Pixels referencePixels(const PictureFolder &folder, const std::string &command)
{
    // The options are appended to the command, which must therefore end where convert accepts
    // more. The samples go to one file and the printed size to another.
    const std::string samples =
        folder.make(command + " -depth 16 -endian LSB -print '%w %h' rgba:reference >size", "reference");
    const std::string size = readFile(folder / "size");
    // Two bytes per sample: 37 x 23 pixels have 6808 bytes and 3404 samples.
    Pixels pixels{{}, std::vector<float>(samples.size() / 2)};
    std::sscanf(size.c_str(), "%d %d", &pixels.size.width, &pixels.size.height);
    for (size_t i = 0; i < pixels.samples.size(); ++i) {
        uint16_t sample;
        std::memcpy(&sample, samples.data() + i * 2, 2);
        pixels.samples[i] = float(sample) / 65535;
    }
    return pixels;
}

// The largest difference of any sample, on a scale of 0 to 255. Pictures of different sizes are
// infinitely far apart, so no tolerance lets them pass.
double difference(const Pixels &a, const Pixels &b)
{
    if (a.size != b.size || a.samples.size() != b.samples.size())
        return INFINITY;
    double largest = 0;
    for (size_t i = 0; i < a.samples.size(); ++i) {
        // The alpha of the pixel that sample i belongs to: for 6 it is 6 / 4 * 4 + 3 = 7. Where
        // both pictures are fully transparent, their colours can't be seen and may differ.
        const size_t alpha = i / 4 * 4 + 3;
        if (a.samples[alpha] > 0 || b.samples[alpha] > 0)
            largest = std::max(largest, std::abs(double(a.samples[i]) - double(b.samples[i])) * 255);
    }
    return largest;
}
