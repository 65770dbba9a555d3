/*
 * Picks one of Qt's formats by the first bytes of a file and decodes its pictures to RGBA. The
 * constructor fixes the format and the count; picture() then reads one picture a call. Frames of
 * an animation come in the reader's own order, whatever index is asked for, while other formats
 * jump to the index.
 */
#include "QtPictures.h"

#include <algorithm>

using namespace KXImageIO;

namespace {

struct QtFormat {
    std::string_view signature;
    const char *name;
    const char *type;
};

// The second signature needs its length, since a plain C string would end at its first zero.
constexpr QtFormat qtFormats[] = {
    {"GIF8", "gif", "com.compuserve.gif"},
    {{"\0\0\1\0", 4}, "ico", "com.microsoft.ico"},
    {"icns", "icns", "com.apple.icns"},
};

const QtFormat *formatOf(std::string_view header)
{
    const auto format =
        std::ranges::find_if(qtFormats, [&](auto &f) { return header.starts_with(f.signature); });
    return format == std::end(qtFormats) ? nullptr : format;
}

} // namespace

bool QtPictures::check(std::string_view header)
{
    return formatOf(header) != nullptr;
}

void QtPictures::liftSizeLimit()
{
    // In megabytes, and for every QImageReader of the program. 32,768 by 32,768 pixels of four
    // bytes come to just this much.
    QImageReader::setAllocationLimit(4096);
}

static QByteArray wrapped(const WholeFile &file)
{
    return QByteArray::fromRawData(reinterpret_cast<const char *>(file.data()), qsizetype(file.size()));
}

QtPictures::QtPictures(IOStream &stream)
    : m_file(stream)
    , m_bytes(wrapped(m_file))
    , m_buffer(&m_bytes)
{
    m_buffer.open(QIODevice::ReadOnly);
    m_reader.setDevice(&m_buffer);
    // The file must have passed check(), as formatOf() has no entry for others.
    const QtFormat &format = *formatOf({m_bytes.constData(), size_t(m_bytes.size())});
    m_type = format.type;
    m_reader.setFormat(format.name);
    m_reader.setAutoDetectImageFormat(false);
    // Qt gives 0 or less where it can't count the pictures.
    m_count = std::max(1, m_reader.imageCount());
}

SystemImageSource::Picture QtPictures::picture(int index, const ImageLoadFlags &, const std::stop_token &stop)
{
    // An animation's reader goes on by itself and can't jump.
    const bool animates = m_reader.supportsAnimation();
    if (!animates)
        m_reader.jumpToImage(index);
    // Room for Qt's image and for the copy below. A reader that can't tell the size beforehand
    // goes on without this.
    if (const QSize size = m_reader.size(); size.isValid())
        holdMemory(m_file.stream(), uint64_t(size.width()) * size.height() * 4 * 2, stop);
    QImage image = m_reader.read();
    if (image.isNull())
        throw EndOfData(m_reader.errorString().toStdString());
    image.convertTo(QImage::Format_RGBA8888);

    Picture picture;
    picture.fullSize = picture.size = {image.width(), image.height()};
    picture.format = {.planes = 4, .alpha = true, .colorModel = ColorModel::RGB};
    picture.pixels.assign(image.constBits(), image.constBits() + image.sizeInBytes());
    // Qt counts in milliseconds: 40 become 0.04 seconds.
    if (animates && m_count > 1)
        picture.delay = m_reader.nextImageDelay() / 1000.0;
    return picture;
}
