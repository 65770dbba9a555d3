/*
 * Reads one picture through the Qt plug-in that knows the file's contents. The constructor sets a
 * reader on the bytes of the whole file; picture() asks it for the size, holds memory for that
 * size and only then decodes to RGBA.
 */
#include "PluginPicture.h"

#include <QColorSpace>

using namespace KXImageIO;

// Documents have decoders of their own. A plug-in would draw them in this process, with the files that they
// name.
bool PluginPicture::check(std::string_view header)
{
    QByteArray bytes = QByteArray::fromRawData(header.data(), qsizetype(header.size()));
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    const QByteArray format = QImageReader::imageFormat(&buffer);
    // No name means that no plug-in knows the bytes. The prefix catches "svgz" too.
    return !format.isEmpty() && !format.startsWith("svg") && format != "pdf";
}

PluginPicture::PluginPicture(IOStream &stream)
    : m_file(stream)
    , m_bytes(
          QByteArray::fromRawData(reinterpret_cast<const char *>(m_file.data()), qsizetype(m_file.size())))
{
    m_buffer.open(QIODevice::ReadOnly);
    m_reader.setDecideFormatFromContent(true);
    m_reader.setDevice(&m_buffer);
}

SystemImageSource::Picture PluginPicture::picture(
    int, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    const QSize size = m_reader.size();
    if (size.isEmpty()) // nobody could tell what memory it takes
        throw std::runtime_error("The picture doesn't tell its size");
    Picture picture{.fullSize = {size.width(), size.height()},
        .size = {size.width(), size.height()},
        .format = {.planes = 4, .alpha = true, .colorModel = ColorModel::RGB}};
    if (flags.headerOnly)
        return picture;
    // The plug-in's pixels and ours.
    const uint64_t bytes = uint64_t(picture.size.area()) * 4;
    // A picture of 100 by 50 pixels counts as 20,000 bytes here, and 40,000 are held below.
    m_file.stream().checkMemory(bytes);
    holdMemory(bytes * 2, stop);
    QImage image = m_reader.read();
    // A failed read gives a null image of 0 by 0 pixels, so this catches it along with a size
    // other than the one that memory was held for.
    if (image.size() != size)
        throw EndOfData(m_reader.errorString().toStdString());
    const QByteArray profile = image.colorSpace().iccProfile();
    if (!profile.isEmpty())
        picture.format.profile = std::make_shared<ICCProfile>(profile.begin(), profile.end());
    // Four bytes a pixel leave no padding in QImage's rows, so a single copy takes them all.
    image.convertTo(QImage::Format_RGBA8888);
    picture.pixels.assign(image.constBits(), image.constBits() + image.sizeInBytes());
    return picture;
}
