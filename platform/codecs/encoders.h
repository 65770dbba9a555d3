#pragma once

#include "OutputPicture.h"

#include <cstdint>
#include <exception>
#include <initializer_list>

class QIODevice;

// The encoders behind SystemImageDestination, and what they share. They get a picture that their format can
// hold and an empty device that reads, writes and seeks.

void encodeBMP(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeGIF(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeHEIF(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeJPEG(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeJPEG2000(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeOpenEXR(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodePhotoshop(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodePICT(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodePNG(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeSGI(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeTarga(const OutputPicture &, const EncoderOptions &, QIODevice &);
void encodeTIFF(const OutputPicture &, const EncoderOptions &, QIODevice &);

bool canEncodeHEIF();

// The rows of a frame one by one, upwards or downwards.
class FrameRows {
public:
    enum Channel { Red, Green, Blue, Alpha };

    explicit FrameRows(const OutputPicture::Frame &frame, int bandHeight = 128);

    // Four bytes a pixel. They stay until the next call.
    const uint8_t *pixels(int y);
    // These channels of each pixel.
    QByteArray packed(int y, std::initializer_list<Channel> channels);
    QByteArray packed(int y, bool withAlpha);
    QByteArray plane(int y, int channel) { return packed(y, {Channel(channel)}); }

private:
    const OutputPicture::Frame &m_frame;
    const int m_bandHeight;
    int m_top = -1;
    QImage m_band;
};

// For libraries that call back to write, and must not be left by an exception: tells why they failed.
class CallbackOutput {
public:
    explicit CallbackOutput(QIODevice &device)
        : device(device)
    {
    }

    bool write(const void *data, size_t size) noexcept;
    void check(bool success) const; // throws, also when a write has failed that the library kept quiet about

    QIODevice &device;

private:
    std::exception_ptr m_failure;
};

// Both throw what the system says.
void writeAll(QIODevice &device, QByteArrayView bytes);
void writeAt(QIODevice &device, qint64 position, QByteArrayView bytes);

// Numbers of so many bytes each.
QByteArray bigEndian(int bytes, std::initializer_list<int64_t> numbers);
QByteArray littleEndian(int bytes, std::initializer_list<int64_t> numbers);

// Throws when a format's field of four bytes can't tell this length.
int64_t checkedLength(int64_t bytes);
int dotsPerMeter(int dotsPerInch);

// A block of Photoshop's, in which other formats carry IPTC as well. Nothing for no data. Behind IPTC follows
// its sum, which tells readers whether XMP fits it or somebody has changed it since.
enum class PhotoshopResource {
    Resolution = 1005,
    IPTC = 1028,
    Profile = 1039,
    Exif = 1058,
    XMP = 1060,
    SumOfIPTC = 1061
};
QByteArray photoshopResource(PhotoshopResource kind, const QByteArray &data);
