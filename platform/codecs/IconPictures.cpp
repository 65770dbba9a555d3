#include "IconPictures.h"

#include "ByteCursor.h"
#include "WholeFile.h"

#include <algorithm>
#include <functional>
#include <utility>

#include <QBuffer>
#include <QImageReader>

using namespace KXImageIO;
using namespace std::string_view_literals;

namespace {

struct IconFormat {
    std::string_view signature;
    const char *name;
    const char *type;
};

constexpr IconFormat iconFormats[] = {
    {{"\0\0\1\0", 4}, "ico", "com.microsoft.ico"},
    {{"\0\0\2\0", 4}, "cur", "com.microsoft.cur"},
    {"icns", "icns", "com.apple.icns"},
};

const IconFormat *iconFormatOf(std::string_view header)
{
    const auto format =
        std::ranges::find_if(iconFormats, [&](auto &f) { return header.starts_with(f.signature); });
    return format == std::end(iconFormats) ? nullptr : format;
}

// Old icons hold each size in several depths, of which Qt leaves a note.
int depthOf(const QImage &image)
{
    return image.text("_q_icoOrigDepth").toInt();
}

std::pair<int64_t, int> rankOf(const QImage &image)
{
    return {int64_t(image.width()) * image.height(), depthOf(image)};
}

// Qt leaves out the masks of pictures of 24 bits. They follow the colours, the bottom row first, and a set
// bit is transparent.
void applyMask(QImage &image, std::span<const uint8_t> file, int entry)
{
    constexpr size_t beforeEntries = 6;
    constexpr size_t bytesOfEntry = 16;
    constexpr size_t bytesOfHeader = 40;
    ByteCursor place(file);
    place.take(beforeEntries + size_t(entry) * bytesOfEntry + 12);
    ByteCursor bitmap(file);
    bitmap.take(place.takeInt32());
    bitmap.take(bytesOfHeader + size_t(image.width() * 3 + 3) / 4 * 4 * size_t(image.height()));
    image.convertTo(QImage::Format_RGBA8888);
    for (int y = image.height() - 1; y >= 0; --y) {
        const auto mask = bitmap.take(size_t(image.width() + 31) / 32 * 4);
        uchar *pixels = image.scanLine(y);
        for (int x = 0; x < image.width(); ++x) {
            if (mask[size_t(x / 8)] << (x % 8) & 0x80)
                pixels[4 * x + 3] = 0;
        }
    }
}

// Entries that are PNG files may be of any size, whatever the icon's directory says.
uint64_t largestPNGArea(std::string_view file)
{
    constexpr std::string_view beforeSize = "IHDR";
    constexpr size_t sizeBytes = 8;
    uint64_t largest = 0;
    for (size_t at; (at = file.find(beforeSize)) != file.npos;) {
        file.remove_prefix(at + beforeSize.size());
        if (file.size() < sizeBytes)
            break;
        ByteCursor size({reinterpret_cast<const uint8_t *>(file.data()), sizeBytes});
        const uint64_t width = size.takeBigEndian(4);
        largest = std::max(largest, width * size.takeBigEndian(4));
    }
    return largest;
}

} // namespace

bool IconPictures::check(std::string_view header)
{
    return iconFormatOf(header) != nullptr;
}

// Only decoding tells the sizes for sure. All entries may name the same bytes, hence the limits.
IconPictures::IconPictures(IOStream &stream)
{
    constexpr uint64_t mostPictures = 64;
    constexpr uint64_t mostPixels = 32 << 20;

    const WholeFile file(stream);
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    const IconFormat *format = iconFormatOf(text);
    if (!format)
        throw EndOfData();
    m_type = format->type;
    QByteArray bytes = QByteArray::fromRawData(text.data(), qsizetype(text.size()));
    // Some programs write masks that are too short, with which newer versions of Qt refuse the picture.
    constexpr qsizetype largestMask = 256 * 256 / 8;
    if (format->name != "icns"sv)
        bytes.append(largestMask, '\0');
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format->name);
    reader.setAutoDetectImageFormat(false);

    // A picture that fails at its end has cost as much as a sound one.
    const uint64_t affordable =
        std::clamp<uint64_t>(mostPixels / std::max<uint64_t>(largestPNGArea(text), 1), 1, mostPictures);
    const int count = std::min(reader.imageCount(), int(affordable));
    for (int i = 0; i < count; ++i) {
        reader.jumpToImage(i);
        QImage image = reader.read();
        if (image.isNull())
            continue;
        try {
            if (depthOf(image) == 24)
                applyMask(image, file.bytes(), i);
        } catch (const EndOfData &) { // the colours are there
        }
        m_images.push_back(image);
    }
    std::ranges::stable_sort(m_images, std::greater(), rankOf);
}

SystemImageSource::Picture IconPictures::picture(int index, const ImageLoadFlags &, const std::stop_token &)
{
    QImage image = std::move(m_images.at(size_t(index)));
    image.convertTo(QImage::Format_RGBA8888);

    Picture picture;
    picture.fullSize = picture.size = {image.width(), image.height()};
    picture.format = {.planes = 4, .alpha = true, .colorModel = ColorModel::RGB};
    picture.pixels.assign(image.constBits(), image.constBits() + image.sizeInBytes());
    return picture;
}
