/*
 * Writes the first frame as an uncompressed BMP of 24 bits a pixel: all headers at once, then row
 * after row. Alpha is dropped.
 */
#include "encoders.h"

void encodeBMP(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    constexpr int fileHeaderSize = 14;
    constexpr int infoSize = 40;
    constexpr int start = fileHeaderSize + infoSize;
    constexpr int planes = 1;
    constexpr int bitsPerPixel = 24;
    constexpr int uncompressed = 0;

    const OutputPicture::Frame &frame = picture.frames.front();
    const int width = frame.size.width();
    const int height = frame.size.height();
    // Three bytes a pixel lack width % 4 bytes: 5 pixels take 15 bytes and 1 of padding.
    const QByteArray padding(width % 4, 0); // rows are whole multiples of four bytes
    const int64_t size = (3 * int64_t(width) + padding.size()) * height;
    writeAll(device,
        "BM" + littleEndian(4, {checkedLength(start + size), 0, start, infoSize, width, height})
            + littleEndian(2, {planes, bitsPerPixel})
            + littleEndian(4,
                {uncompressed, size, dotsPerMeter(frame.resolution.width()),
                    dotsPerMeter(frame.resolution.height()), 0, 0}));

    FrameRows rows(frame);
    // A positive height in the header means that the bottom row comes first.
    for (int y = height - 1; y >= 0; --y)
        writeAll(device, rows.packed(y, {FrameRows::Blue, FrameRows::Green, FrameRows::Red}) + padding);
}
