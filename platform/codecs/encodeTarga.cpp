#include "encoders.h"

void encodeTarga(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    using enum FrameRows::Channel;
    constexpr int trueColor = 2;
    constexpr int fromTheTop = 0x20;
    constexpr char signature[] = "TRUEVISION-XFILE.";

    const OutputPicture::Frame &frame = picture.frames.front();
    const int alphaBits = picture.hasAlpha ? 8 : 0;
    writeAll(device,
        littleEndian(1, {0, 0, trueColor}) + QByteArray(9, 0) // no palette, and the origin at 0, 0
            + littleEndian(2, {frame.size.width(), frame.size.height()})
            + littleEndian(1, {24 + alphaBits, fromTheTop | alphaBits}));

    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        writeAll(device,
            picture.hasAlpha ? rows.packed(y, {Blue, Green, Red, Alpha})
                             : rows.packed(y, {Blue, Green, Red}));
    }
    writeAll(device, QByteArray(8, 0) + QByteArray(signature, sizeof signature));
}
