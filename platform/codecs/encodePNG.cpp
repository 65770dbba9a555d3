#include "encoders.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <stdexcept>
#include <utility>

#include <QtEndian>

#include <png.h>
#include <zlib.h>

namespace {

// Higher ones take several times as long for a few bytes in a hundred.
constexpr int deflateLevel = 4;

// The library makes a whole file of each frame. This takes their chunks and makes one file of them.
class PNGChunks {
public:
    PNGChunks(const OutputPicture &picture, QIODevice &device)
        : m_picture(picture)
        , m_device(device)
    {
        writeAll(device, "\x89PNG\r\n\x1A\n");
    }

    void take(QByteArrayView bytes)
    {
        m_pending += bytes;
        while (m_pending.size() >= 12) {
            const qsizetype length = qFromBigEndian<quint32>(m_pending.data());
            if (m_pending.size() < 12 + length)
                return;
            pass(m_pending.sliced(4, 4), m_pending.sliced(8, length));
            m_pending.remove(0, 12 + length);
        }
    }

private:
    void pass(const QByteArray &type, const QByteArray &data)
    {
        if (type == "IEND") {
            m_hasPixels = false;
            if (++m_frame == m_picture.frames.size()) {
                writeAll(m_device, m_picture.textsBehind);
                write(type, data);
            }
            return;
        }
        if (type == "IDAT" && !m_hasPixels) {
            m_hasPixels = true;
            beginPixels();
        }
        if (m_frame == 0)
            write(type, data);
        else if (type == "IDAT")
            write("fdAT", bigEndian(4, {m_sequence++}) + data);
    }

    void beginPixels()
    {
        if (m_frame == 0)
            writeMetadata();
        if (m_picture.frames.size() == 1)
            return;
        constexpr int forEver = 0;
        if (m_frame == 0)
            write("acTL", bigEndian(4, {int64_t(m_picture.frames.size()), forEver}));
        const OutputPicture::Frame &frame = m_picture.frames[m_frame];
        const int unit = frame.delay < 65 ? 1000 : 1;
        write("fcTL",
            bigEndian(4, {m_sequence++, frame.size.width(), frame.size.height(), 0, 0})
                + bigEndian(2, {std::min(std::lround(frame.delay * unit), 65535L), unit})
                + bigEndian(1, {0, 0})); // each frame replaces the one before
    }

    void writeMetadata()
    {
        const auto deflated = [](const QByteArray &bytes) { return qCompress(bytes).sliced(4); };
        const QByteArray endAndMethod(2, 0);
        writeAll(m_device, m_picture.texts);
        if (!m_picture.exif.isEmpty())
            write("eXIf", m_picture.exif);
        if (!m_picture.xmp.isEmpty())
            write("iTXt", "XML:com.adobe.xmp" + QByteArray(5, 0) + m_picture.xmp);
        // PNG has no chunk for IPTC; this is what other programs have agreed on.
        if (const QByteArray resources =
                photoshopResource(PhotoshopResource::IPTC, m_picture.iptc) + m_picture.photoshop;
            !resources.isEmpty()) {
            const QByteArray length = QByteArray::number(resources.size()).rightJustified(8);
            write("zTXt",
                "Raw profile type iptc" + endAndMethod
                    + deflated("\niptc\n" + length + '\n' + resources.toHex() + '\n'));
        }
        if (!m_picture.profile.isEmpty())
            write("iCCP", "ICC profile" + endAndMethod + deflated(m_picture.profile));
    }

    void write(const QByteArray &type, const QByteArray &data)
    {
        const QByteArray chunk = type + data;
        const auto sum = crc32(0, reinterpret_cast<const Bytef *>(chunk.data()), uInt(chunk.size()));
        writeAll(m_device, bigEndian(4, {data.size()}) + chunk + bigEndian(4, {int64_t(sum)}));
    }

    const OutputPicture &m_picture;
    QIODevice &m_device;
    QByteArray m_pending;
    size_t m_frame = 0;
    bool m_hasPixels = false;
    int m_sequence = 0;
};

struct PNGWriter {
    PNGWriter() = default;
    PNGWriter(const PNGWriter &) = delete;
    ~PNGWriter() { png_destroy_write_struct(&png, &info); }

    png_structp png = png_create_write_struct(
        PNG_LIBPNG_VER_STRING, nullptr,
        [](png_structp, png_const_charp message) { throw std::runtime_error(message); },
        [](png_structp, png_const_charp) {});
    png_infop info = png_create_info_struct(png);
};

void writePNGFrame(const OutputPicture::Frame &frame, bool hasAlpha, bool isInterlaced, PNGChunks &chunks)
{
    PNGWriter writer;
    const auto [png, info] = std::pair(writer.png, writer.info);
    if (!info)
        throw std::bad_alloc();
    png_set_write_fn(
        png, &chunks,
        [](png_structp png, png_bytep data, size_t size) {
            static_cast<PNGChunks *>(png_get_io_ptr(png))->take(QByteArrayView(data, qsizetype(size)));
        },
        [](png_structp) {});
    png_set_sig_bytes(png, 8);
    png_set_compression_level(png, deflateLevel);
    png_set_compression_buffer_size(png, 64 * 1024);
    png_set_IHDR(png, info, frame.size.width(), frame.size.height(), 8,
        hasAlpha ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB,
        isInterlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
        PNG_FILTER_TYPE_DEFAULT);
    png_set_pHYs(png, info, dotsPerMeter(frame.resolution.width()), dotsPerMeter(frame.resolution.height()),
        PNG_RESOLUTION_METER);
    png_write_info(png, info);
    if (!hasAlpha)
        png_set_filler(png, 0, PNG_FILLER_AFTER);

    // Each of seven passes wants all rows. A photo is drawn once for them; only a huge picture again and
    // again.
    constexpr int keptPixels = 1 << 25;
    FrameRows rows = isInterlaced ? FrameRows(frame, keptPixels / frame.size.width()) : FrameRows(frame);
    for (int passes = png_set_interlace_handling(png); passes > 0; --passes) {
        for (int y = 0; y < frame.size.height(); ++y)
            png_write_row(png, rows.pixels(y));
    }
    png_write_end(png, nullptr);
}

} // namespace

void encodePNG(const OutputPicture &picture, const EncoderOptions &options, QIODevice &device)
{
    PNGChunks chunks(picture, device);
    for (const OutputPicture::Frame &frame : picture.frames)
        writePNGFrame(frame, picture.hasAlpha, options.isInterlaced, chunks);
}
