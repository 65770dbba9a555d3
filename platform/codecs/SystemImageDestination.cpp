/*
 * Ties each type of file to its encoder and to the limits of the format. A caller gets an entry of
 * the table from ofType(), and write() or encode() checks the frames before the encoder sees them.
 * Encoders therefore may count on at least one frame, and on sides that are neither empty nor too
 * long. The table is constant, so threads share it without locks.
 */
#include "SystemImageDestination.h"

#include "encoders.h"
#include "text.h"

#include <algorithm>
#include <climits>
#include <stdexcept>

#include <QBuffer>
#include <QFile>

namespace {

using Destination = SystemImageDestination;

constexpr int described = Destination::Profile | Destination::Metadata;
constexpr int turnable = described | Destination::Orientation;
// For formats without a tighter limit: a row of four bytes a pixel still fits an int.
constexpr int anySide = INT_MAX / 4;

// Entries that leave out the last fields have no abilities and hold one picture, as BMP does.
constexpr Destination destinations[] = {
    {"com.microsoft.bmp", encodeBMP, anySide},
    {"com.compuserve.gif", encodeGIF, 65535, Destination::Alpha},
    {"public.heif", encodeHEIF, 16384, Destination::Alpha | turnable},
    {"public.jpeg", encodeJPEG, 65500, turnable},
    {"public.jpeg-2000", encodeJPEG2000, anySide, Destination::Alpha | turnable},
    {"com.ilm.openexr-image", encodeOpenEXR, anySide, Destination::Alpha},
    {"com.adobe.photoshop-image", encodePhotoshop, 30000, Destination::Alpha | described},
    {"com.apple.pict", encodePICT, 32767, Destination::Alpha},
    {"public.png", encodePNG, 1000000, Destination::Alpha | turnable, Destination::Frames::Animation},
    {"com.sgi.sgi-image", encodeSGI, 65535, Destination::Alpha},
    {"com.truevision.tga-image", encodeTarga, 65535, Destination::Alpha},
    {"public.tiff", encodeTIFF, anySide, Destination::Alpha | turnable, Destination::Frames::Pages},
};

void checkFrames(const OutputPicture &picture, int largestSide)
{
    if (picture.frames.empty()
        || std::ranges::any_of(picture.frames, &QSize::isEmpty, &OutputPicture::Frame::size))
        throw std::runtime_error("There is no picture to write");
    for (const OutputPicture::Frame &frame : picture.frames) {
        // The limit itself is allowed: a JPEG may be 65,500 pixels wide, but not 65,501.
        if (std::max(frame.size.width(), frame.size.height()) > largestSide) {
            throw std::runtime_error(
                text("This format holds no more than %1 pixels a side", {QString::number(largestSide)})
                    .toStdString());
        }
    }
}

} // namespace

const SystemImageDestination &SystemImageDestination::ofType(std::string_view type)
{
    const auto found = std::ranges::find(destinations, type, &Destination::type);
    if (found == std::end(destinations))
        throw std::runtime_error("Can't write " + std::string(type));
    return *found;
}

bool SystemImageDestination::isAvailable(std::string_view type)
{
    // Only HEIF is looked up at run time. An unknown type throws in ofType() instead of giving
    // false.
    return ofType(type).encoder != encodeHEIF || canEncodeHEIF();
}

void SystemImageDestination::write(
    const OutputPicture &picture, const EncoderOptions &options, int descriptor) const
{
    checkFrames(picture, largestSide);
    QFile file;
    // Unbuffered, so that nothing waits in QFile after the encoder is done. QFile leaves the
    // descriptor open when it goes, and closing it stays with the caller.
    if (!file.open(descriptor, QIODevice::ReadWrite | QIODevice::Unbuffered))
        throw std::runtime_error("Can't write the picture");
    encoder(picture, options, file);
}

QByteArray SystemImageDestination::encode(const OutputPicture &picture, const EncoderOptions &options) const
{
    checkFrames(picture, largestSide);
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    encoder(picture, options, buffer);
    return buffer.data();
}

QByteArray SystemImageDestination::encode(const QImage &image, const EncoderOptions &options) const
{
    // Converts just the rows that are asked for, so there is no second copy of the whole image. It
    // refers to the image, which is there until encode() returns.
    const auto rows = [&](int top, int count) {
        return image.copy(0, top, image.width(), count)
            .convertToFormat(image.hasAlphaChannel() ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888);
    };
    return encode({.frames = {{image.size(), rows}}, .hasAlpha = image.hasAlphaChannel()}, options);
}
