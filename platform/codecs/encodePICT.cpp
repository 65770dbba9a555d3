#include "encoders.h"

#include <QIODevice>

namespace {

enum Opcode { Clip = 0x01, Version = 0x11, DirectBitsRect = 0x9A, EndOfPicture = 0xFF, Header = 0xC00 };

// A pixel map tells the bytes of its rows in 14 bits. A wider picture is several, side by side.
constexpr int widestPixelMap = 4088;

QByteArray pictRect(const QRect &rect)
{
    return bigEndian(2, {rect.y(), rect.x(), rect.y() + rect.height(), rect.x() + rect.width()});
}

QByteArray packBits(QByteArrayView bytes)
{
    constexpr qsizetype longest = 127;
    const auto runAt = [&](qsizetype start) {
        qsizetype length = 1;
        while (length < longest && start + length < bytes.size() && bytes[start + length] == bytes[start])
            ++length;
        return length;
    };
    QByteArray packed;
    for (qsizetype start = 0, length = 0; start < bytes.size(); start += length) {
        length = runAt(start);
        if (length > 2) {
            packed.append(char(1 - length)).append(bytes[start]);
            continue;
        }
        while (length < longest && start + length < bytes.size() && runAt(start + length) <= 2)
            ++length;
        packed.append(char(length - 1)).append(bytes.sliced(start, length));
    }
    return packed;
}

// Each row is packed plane by plane, alpha first; but the format leaves a row of one pixel as it is.
void writePixelMap(
    const OutputPicture &picture, const QRect &area, const QByteArray &resolution, QIODevice &device)
{
    constexpr int isPixelMap = 0x8000;
    constexpr int direct = 16;
    constexpr int copy = 0;
    const int rowBytes = 4 * area.width();
    const bool isPacked = rowBytes >= 8;
    const QByteArray bounds = pictRect(QRect(QPoint(), area.size()));
    writeAll(device,
        bigEndian(2, {DirectBitsRect, 0, 0xFF, isPixelMap | rowBytes}) + bounds
            + bigEndian(2, {0, isPacked ? 4 : 1, 0, 0}) + resolution
            + bigEndian(2, {direct, 32, picture.hasAlpha ? 4 : 3, 8}) + bigEndian(4, {0, 0, 0}) + bounds
            + pictRect(area) + bigEndian(2, {copy}));

    FrameRows rows(picture.frames.front());
    for (int y = 0; y < area.height(); ++y) {
        QByteArray row;
        for (const int plane : {FrameRows::Alpha, FrameRows::Red, FrameRows::Green, FrameRows::Blue}) {
            if (plane != FrameRows::Alpha || picture.hasAlpha || !isPacked)
                row += rows.plane(y, plane).sliced(area.x(), area.width());
        }
        if (isPacked) {
            row = packBits(row);
            row.prepend(bigEndian(rowBytes > 250 ? 2 : 1, {row.size()}));
        }
        writeAll(device, row);
    }
    writeAll(device, QByteArray(device.pos() % 2, 0));
}

} // namespace

void encodePICT(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    constexpr int unusedHeader = 512;
    constexpr int version2 = 0x2FF;
    constexpr int extended = -2;

    const OutputPicture::Frame &frame = picture.frames.front();
    const QRect whole(QPoint(), frame.size);
    const QByteArray bounds = pictRect(whole);
    // At any other resolution, readers disagree on whether the frame counts points or pixels.
    const QByteArray resolution = bigEndian(2, {72, 0, 72, 0});
    writeAll(device,
        QByteArray(unusedHeader + 2, 0) + bounds + bigEndian(2, {Version, version2, Header, extended, 0})
            + resolution + bounds + bigEndian(2, {0, 0, Clip, 2 + bounds.size()}) + bounds);
    for (int x = 0; x < whole.width(); x += widestPixelMap)
        writePixelMap(picture, QRect(x, 0, widestPixelMap, whole.height()) & whole, resolution, device);
    writeAll(device, bigEndian(2, {EndOfPicture}));
    writeAt(device, unusedHeader, bigEndian(2, {device.pos() - unusedHeader}));
}
