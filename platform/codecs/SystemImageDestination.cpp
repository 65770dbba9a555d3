#include "SystemImageDestination.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <stdexcept>

#include <exiv2/exiv2.hpp>
#include <tiffio.h>

#include <QBuffer>
#include <QColorSpace>
#include <QImageWriter>

namespace {

QByteArray encodeByQt(const QImage &image, const char *format, int quality)
{
    QBuffer buffer;
    QImageWriter writer(&buffer, format);
    writer.setQuality(quality);
    if (!writer.write(image))
        throw std::runtime_error(writer.errorString().toStdString());
    return buffer.data();
}

QByteArray encodeJPEG(const std::vector<QImage> &frames, double quality)
{
    return encodeByQt(frames.front(), "jpeg", int(std::lround(100 * quality)));
}

QByteArray encodePNG(const std::vector<QImage> &frames, double)
{
    return encodeByQt(frames.front(), "png", -1);
}

// ---- TIFF, since Qt writes a single page

QBuffer &bufferOf(thandle_t handle)
{
    return *static_cast<QBuffer *>(handle);
}

tmsize_t readBuffer(thandle_t handle, void *data, tmsize_t size)
{
    return bufferOf(handle).read(static_cast<char *>(data), size);
}

tmsize_t writeBuffer(thandle_t handle, void *data, tmsize_t size)
{
    return bufferOf(handle).write(static_cast<const char *>(data), size);
}

toff_t seekBuffer(thandle_t handle, toff_t offset, int origin)
{
    QBuffer &buffer = bufferOf(handle);
    const qint64 start = origin == SEEK_CUR ? buffer.pos() : origin == SEEK_END ? buffer.size() : 0;
    return buffer.seek(start + qint64(offset)) ? toff_t(buffer.pos()) : toff_t(-1);
}

toff_t sizeOfBuffer(thandle_t handle)
{
    return toff_t(bufferOf(handle).size());
}

int leaveOpen(thandle_t)
{
    return 0;
}

void check(bool success)
{
    if (!success)
        throw std::runtime_error("The TIFF file can't be written");
}

// With three or four samples of 8 or 16 bits a pixel, colours not multiplied by alpha.
QImage withPlainSamples(const QImage &image)
{
    if (image.depth() > 32)
        return image.convertToFormat(QImage::Format_RGBA64);
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
}

void writePage(TIFF *tiff, const QImage &frame)
{
    const QImage image = withPlainSamples(frame);
    const int bits = image.depth() > 32 ? 16 : 8;
    const int samples = image.depth() / bits;
    const auto set = [tiff](uint32_t tag, auto... values) { check(TIFFSetField(tiff, tag, values...)); };
    set(TIFFTAG_IMAGEWIDTH, image.width());
    set(TIFFTAG_IMAGELENGTH, image.height());
    set(TIFFTAG_BITSPERSAMPLE, bits);
    set(TIFFTAG_SAMPLESPERPIXEL, samples);
    set(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    set(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    set(TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    set(TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    set(TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
    set(TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
    set(TIFFTAG_XRESOLUTION, frame.dotsPerMeterX() / 100.0);
    set(TIFFTAG_YRESOLUTION, frame.dotsPerMeterY() / 100.0);
    if (samples == 4) {
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        set(TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
    if (const QByteArray profile = frame.colorSpace().iccProfile(); !profile.isEmpty())
        set(TIFFTAG_ICCPROFILE, uint32_t(profile.size()), profile.constData());

    std::vector<uchar> row(size_t(image.width()) * image.depth() / 8); // the coder changes it
    for (int y = 0; y < image.height(); ++y) {
        std::copy_n(image.constScanLine(y), row.size(), row.begin());
        check(TIFFWriteScanline(tiff, row.data(), uint32_t(y)) > 0);
    }
    check(TIFFWriteDirectory(tiff));
}

QByteArray encodeTIFF(const std::vector<QImage> &frames, double)
{
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(
        TIFFClientOpen("", "wm", &buffer, readBuffer, writeBuffer, seekBuffer, leaveOpen, sizeOfBuffer,
            nullptr, nullptr),
        &TIFFClose);
    check(tiff != nullptr);
    for (const QImage &frame : frames)
        writePage(tiff.get(), frame);
    return buffer.data();
}

using Encoder = QByteArray (*)(const std::vector<QImage> &frames, double quality);

const std::map<std::string, Encoder> encoders{
    {"public.jpeg", encodeJPEG},
    {"public.png", encodePNG},
    {"public.tiff", encodeTIFF},
};

} // namespace

QByteArray SystemImageDestination::encode(
    const std::vector<QImage> &frames, const std::string &type, double quality)
{
    const auto encoder = encoders.find(type);
    if (encoder == encoders.end())
        throw std::runtime_error("Can't write " + type);
    if (frames.empty() || std::ranges::any_of(frames, &QImage::isNull))
        throw std::runtime_error("There is no picture to write");
    return encoder->second(frames, quality);
}

QByteArray SystemImageDestination::withMetadata(const QByteArray &file, const Exiv2::ExifData &exif,
    const Exiv2::IptcData &iptc, const Exiv2::XmpData &xmp)
{
    const auto image =
        Exiv2::ImageFactory::open(reinterpret_cast<const Exiv2::byte *>(file.constData()), long(file.size()));
    image->readMetadata(); // what a TIFF file says of its pixels is metadata too
    image->setExifData(exif);
    image->setIptcData(iptc);
    image->setXmpData(xmp);
    image->writeMetadata();
    Exiv2::BasicIo &result = image->io();
    QByteArray bytes(qsizetype(result.size()), Qt::Uninitialized);
    result.open();
    result.seek(0, Exiv2::BasicIo::beg);
    if (result.read(reinterpret_cast<Exiv2::byte *>(bytes.data()), long(bytes.size())) != bytes.size())
        throw std::runtime_error("The metadata can't be written");
    return bytes;
}
