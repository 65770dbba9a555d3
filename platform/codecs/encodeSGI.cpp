#include "encoders.h"

// One plane after the other, each from the bottom up.
void encodeSGI(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    constexpr int magic = 474;
    constexpr int headerSize = 512;
    constexpr int uncompressed = 0;
    constexpr int bytesPerSample = 1;
    constexpr int dimensions = 3;

    const OutputPicture::Frame &frame = picture.frames.front();
    const int64_t width = frame.size.width();
    const int height = frame.size.height();
    const int planes = picture.hasAlpha ? 4 : 3;
    const QByteArray header = bigEndian(2, {magic}) + bigEndian(1, {uncompressed, bytesPerSample})
        + bigEndian(2, {dimensions, width, height, planes}) + bigEndian(4, {0, 255});
    writeAll(device, header.leftJustified(headerSize, 0));

    FrameRows rows(frame);
    for (int row = 0; row < height; ++row) {
        for (int plane = 0; plane < planes; ++plane)
            writeAt(device, headerSize + (plane * height + row) * width, rows.plane(height - 1 - row, plane));
    }
}
