#include "EXRImageSource.h"

#include "ImageSourceFactory.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include <Iex.h>
#include <ImfIO.h>
#include <ImfRgbaFile.h>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

class EXR_IStream : public Imf::IStream {
public:
    explicit EXR_IStream(IOStream &stream)
        : Imf::IStream("")
        , m_stream(stream)
    {
    }

    bool read(char buffer[], int count) override
    {
        m_stream.readExactly(buffer, size_t(count));
        return m_stream.tell() < m_stream.size();
    }
    uint64_t tellg() override { return uint64_t(m_stream.tell()); }
    void seekg(uint64_t position) override { m_stream.seek(int64_t(position)); }

private:
    IOStream &m_stream;
};

// Brings linear light, which has no upper end, into the range of a screen.
class Gamma {
public:
    Gamma(float gamma, float exposure)
        : m_values(1 << 16)
    {
        const float factor = std::exp2(exposure + 2.47393f);
        const float scale = std::exp2(-3.5f * gamma);
        for (size_t bits = 0; bits < m_values.size(); ++bits) {
            const float light = imath_half_to_float(uint16_t(bits)) * factor;
            m_values[bits] = light > 0 ? std::min(std::pow(light, gamma) * scale, 1.0f) : 0;
        }
    }

    float operator()(half light) const { return m_values[light.bits()]; }

private:
    std::vector<float> m_values; // one for each half
};

// Colours are stored multiplied by alpha. Light without cover, as of a flame, stays as it is.
void showPixel(const Imf::Rgba &stored, const Gamma &gamma, float *pixel)
{
    const float alpha = stored.a;
    const bool covers = alpha > 0 && alpha < 1;
    const auto color = [&](half value) { return gamma(covers ? half(float(value) / alpha) : value); };
    pixel[0] = color(stored.r);
    pixel[1] = color(stored.g);
    pixel[2] = color(stored.b);
    pixel[3] = alpha > 0 ? std::min(alpha, 1.0f) : 0;
}

KXRect rectOf(const Imath::Box2i &box)
{
    const int64_t width = int64_t(box.max.x) - box.min.x + 1;
    const int64_t height = int64_t(box.max.y) - box.min.y + 1;
    if (std::max(width, height) > std::numeric_limits<int>::max())
        throw std::runtime_error("The picture is too large");
    return {box.min.x, box.min.y, int(width), int(height)};
}

// Some rows or columns, in the coordinates that the display window and the data share.
struct Span {
    int64_t start;
    int64_t length;
};

Span common(const Span &a, const Span &b)
{
    const int64_t start = std::max(a.start, b.start);
    return {start, std::min(a.start + a.length, b.start + b.length) - start};
}

void readRows(Imf::RgbaInputFile &file, const KXRect &stored, const Span &rows, Imf::Rgba *light)
{
    // OpenEXR counts from the origin of the coordinates, which may lie far outside the buffer.
    const int64_t before = rows.start * stored.width + stored.x;
    const auto origin = reinterpret_cast<uintptr_t>(light) - uintptr_t(before) * sizeof(Imf::Rgba);
    file.setFrameBuffer(reinterpret_cast<Imf::Rgba *>(origin), 1, size_t(stored.width));
    try {
        file.readPixels(int(rows.start), int(rows.start + rows.length - 1));
    } catch (const Iex::BaseExc &) {
        throw EndOfData(); // damaged from here on
    }
}

} // namespace

bool EXRImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("\x76\x2f\x31\x01"sv);
}

// The picture is the display window. What the file stores may be less, or reach beyond its edges.
void EXRImageSource::loadImageData()
{
    EXR_IStream input(stream());
    Imf::RgbaInputFile file(input);
    const KXRect shown = rectOf(file.displayWindow());
    const KXRect stored = rectOf(file.dataWindow());
    // Small parts of large pictures are common, specks on a continent are damage.
    constexpr int64_t alwaysAllowed = 64 << 20;
    if (shown.size().area() > std::max(alwaysAllowed, 16 * stored.size().area()))
        throw std::runtime_error("The picture is too large for its data");
    createFrame({.fullSize = shown.size(),
        .format = {.planes = 4, .type = BitmapType::Float, .alpha = true, .colorModel = ColorModel::RGB}});
    setUTI("com.ilm.openexr-image");

    constexpr int bandRows = 64;
    checkMemory(uint64_t(stored.width) * bandRows * sizeof(Imf::Rgba));
    std::vector<Imf::Rgba> light(size_t(stored.width) * bandRows, Imf::Rgba(0, 0, 0, 0));
    const Gamma gamma(1 / 2.2f, 0);
    const Span columns = common({shown.x, shown.width}, {stored.x, stored.width});
    for (int top = 0; top < shown.height; top += bandRows) {
        const int height = std::min(bandRows, shown.height - top);
        std::vector<float> pixels(size_t(shown.width) * size_t(height) * 4);
        const Span rows = common({shown.y + top, height}, {stored.y, stored.height});
        if (rows.length > 0 && columns.length > 0) {
            readRows(file, stored, rows, light.data());
            for (int y = 0; y < rows.length; ++y) {
                const Imf::Rgba *from =
                    &light[size_t(y) * size_t(stored.width) + size_t(columns.start - stored.x)];
                const int64_t row = rows.start + y - shown.y - top;
                float *to = &pixels[size_t(row * shown.width + columns.start - shown.x) * 4];
                for (int x = 0; x < columns.length; ++x)
                    showPixel(from[x], gamma, to + x * 4);
            }
        }
        writer().writeLines(pixels.data(), size_t(shown.width) * 4 * sizeof(float), height);
        checkAborting();
    }
}

} // namespace KXImageIO
