#include "encoders.h"

#include <QIODevice>

namespace {

const QByteArray rawSamples(2, 0); // the compression, before the samples that it holds for

QByteArray documentHeader(const OutputPicture &picture, int planes)
{
    using enum PhotoshopResource;
    constexpr int version = 1;
    constexpr int depth = 8;
    constexpr int rgb = 3;
    constexpr int shownInInches = 0x10001;

    const OutputPicture::Frame &frame = picture.frames.front();
    const QByteArray resolution = bigEndian(4,
        {int64_t(frame.resolution.width()) << 16, shownInInches, int64_t(frame.resolution.height()) << 16,
            shownInInches});
    const QByteArray resources = photoshopResource(Resolution, resolution)
        + photoshopResource(IPTC, picture.iptc) + photoshopResource(Profile, picture.profile)
        + photoshopResource(Exif, picture.exif) + photoshopResource(XMP, picture.xmp);
    return "8BPS" + bigEndian(2, {version, 0, 0, 0, planes})
        + bigEndian(4, {frame.size.height(), frame.size.width()}) + bigEndian(2, {depth, rgb})
        + bigEndian(4, {0, resources.size()}) + resources;
}

// Only a layer can be transparent. This is all that stands before the samples of a single one.
QByteArray layerHeader(QSize size, int64_t channelSize)
{
    constexpr int oneLayerAndAlpha = -1;
    constexpr int alphaChannel = -1;

    QByteArray layer = bigEndian(2, {oneLayerAndAlpha}) + bigEndian(4, {0, 0, size.height(), size.width()})
        + bigEndian(2, {4});
    for (const int channel : {0, 1, 2, alphaChannel})
        layer += bigEndian(2, {channel}) + bigEndian(4, {channelSize});
    const QByteArray extras = bigEndian(4, {0, 0}) + "\7Layer 1"; // no mask, no blending ranges, a name
    layer += "8BIMnorm" + bigEndian(1, {255, 0, 0, 0}) + bigEndian(4, {extras.size()}) + extras;
    const int64_t length = layer.size() + 4 * channelSize;
    return bigEndian(4, {checkedLength(length + 8), length}) + layer;
}

QByteArray onWhite(QByteArray colors, const QByteArray &alpha)
{
    for (qsizetype x = 0; x < colors.size(); ++x)
        colors[x] = char(255 - ((255 - uint8_t(colors[x])) * uint8_t(alpha[x]) + 127) / 255);
    return colors;
}

} // namespace

void encodePhotoshop(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    const OutputPicture::Frame &frame = picture.frames.front();
    const int planes = picture.hasAlpha ? 4 : 3;
    const int64_t width = frame.size.width();
    const int64_t planeSize = width * frame.size.height();
    const int64_t channelSize = rawSamples.size() + planeSize;

    writeAll(device, documentHeader(picture, planes));
    if (picture.hasAlpha)
        writeAll(device, layerHeader(frame.size, channelSize));
    // Four bytes of zero end the layers, or tell that there are none. What is never written is zero as well.
    const int64_t layer = device.pos() + rawSamples.size();
    const int64_t flat = layer + (picture.hasAlpha ? 4 * channelSize : 0) + 4;

    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        for (int plane = 0; plane < planes; ++plane) {
            QByteArray samples = rows.plane(y, plane);
            if (picture.hasAlpha)
                writeAt(device, layer + plane * channelSize + y * width, samples);
            if (picture.hasAlpha && plane != FrameRows::Alpha)
                samples = onWhite(samples, rows.plane(y, FrameRows::Alpha));
            writeAt(device, flat + plane * planeSize + y * width, samples);
        }
    }
}
