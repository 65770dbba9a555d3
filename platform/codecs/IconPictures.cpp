#include "IconPictures.h"

#include "WholeFile.h"

#include <algorithm>
#include <functional>
#include <utility>

#include <QBuffer>
#include <QImageReader>

using namespace KXImageIO;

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
std::pair<int64_t, int> rankOf(const QImage &image)
{
    return {int64_t(image.width()) * image.height(), image.text("_q_icoOrigDepth").toInt()};
}

} // namespace

bool IconPictures::check(std::string_view header)
{
    return iconFormatOf(header) != nullptr;
}

// Only decoding tells the sizes for sure. All entries may name the same bytes, hence the limits.
IconPictures::IconPictures(IOStream &stream)
{
    constexpr int mostPictures = 64;
    constexpr qsizetype mostBytes = 64 << 20;

    const WholeFile file(stream);
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    const IconFormat *format = iconFormatOf(text);
    if (!format)
        throw EndOfData();
    m_type = format->type;
    QByteArray bytes = QByteArray::fromRawData(text.data(), qsizetype(text.size()));
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format->name);
    reader.setAutoDetectImageFormat(false);

    const int count = std::min(reader.imageCount(), mostPictures);
    qsizetype held = 0;
    for (int i = 0; i < count && held < mostBytes; ++i) {
        reader.jumpToImage(i);
        if (const QImage image = reader.read(); !image.isNull()) {
            held += qsizetype(image.width()) * image.height() * 4;
            m_images.push_back(image);
        }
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
