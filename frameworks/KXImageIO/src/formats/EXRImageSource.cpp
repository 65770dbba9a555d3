#include "EXRImageSource.h"

#include "ImageSourceFactory.h"
#include "claims.h"
#include "transferCurves.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include <Iex.h>
#include <ImfChannelList.h>
#include <ImfHeader.h>
#include <ImfIO.h>
#include <ImfRgbaFile.h>
#include <ImfVersion.h>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

// Attributes that are passed over, by where they start, and where what follows them does.
using Gaps = std::map<int64_t, int64_t>;

class EXR_IStream : public Imf::IStream {
public:
    EXR_IStream(IOStream &stream, const Gaps &gaps)
        : Imf::IStream("")
        , m_stream(stream)
        , m_gaps(gaps)
    {
    }

    // The library reads a header from its start to its end.
    bool read(char buffer[], int count) override
    {
        for (auto gap = m_gaps.end(); (gap = m_gaps.find(m_stream.tell())) != m_gaps.end();)
            m_stream.seek(gap->second);
        m_stream.readExactly(buffer, size_t(count));
        return m_stream.tell() < m_stream.size();
    }
    uint64_t tellg() override { return uint64_t(m_stream.tell()); }
    void seekg(uint64_t position) override { m_stream.seek(int64_t(position)); }

private:
    IOStream &m_stream;
    const Gaps m_gaps;
};

// Linear light as samples of sRGB, one for each half. It has no upper end, and 1 is the screen's white.
const std::vector<float> &codedLight()
{
    static const std::vector<float> samples = [] {
        std::vector<float> coded(1 << 16);
        for (size_t bits = 0; bits < coded.size(); ++bits) {
            const double light = imath_half_to_float(uint16_t(bits));
            coded[bits] = light > 0 ? float(encodedSRGB(std::min(light, 1.0))) : 0;
        }
        return coded;
    }();
    return samples;
}

// Colours are stored multiplied by alpha. Light without cover, as of a flame, stays as it is.
void showPixel(const Imf::Rgba &stored, const std::vector<float> &coded, float *pixel)
{
    const float alpha = stored.a;
    const bool covers = alpha > 0 && alpha < 1;
    const auto color = [&](half value) {
        return coded[(covers ? half(float(value) / alpha) : value).bits()];
    };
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

// Answers whether there was one.
bool skipName(IOStream &stream)
{
    bool isEmpty = true;
    while (stream.readByte() != 0)
        isEmpty = false;
    return !isEmpty;
}

// The library makes room for an attribute before it reads it. Answers whether the header has any.
bool checkAttributes(IOStream &stream, Gaps &gaps)
{
    bool hasAny = false;
    for (int64_t start = stream.tell(); skipName(stream); hasAny = true) {
        skipName(stream); // of the type
        const int64_t length = stream.readInt32();
        stream.seek(stream.tell() + length);
        if (length > largestMetadata)
            gaps[start] = stream.tell();
        start = stream.tell();
    }
    return hasAny;
}

// What the picture is made of: the channels without a layer, or else the first layer that has colours, as
// programs for 3D write them.
std::string shownLayer(const Imf::ChannelList &channels)
{
    for (const char *name : {"R", "G", "B", "Y"}) {
        if (channels.findChannel(name))
            return {};
    }
    std::set<std::string> layers;
    channels.layers(layers);
    const auto shown = std::ranges::find_if(layers, [&](const std::string &layer) {
        return channels.findChannel(layer + ".R") && channels.findChannel(layer + ".G")
            && channels.findChannel(layer + ".B");
    });
    return shown == layers.end() ? std::string() : *shown;
}

// Opening a file fills tables as large as its header asks for, so the header is read and checked alone first.
Imf::Header readHeader(IOStream &stream, Gaps &gaps)
{
    constexpr int longestSide = 1 << 18;
    constexpr int longestTileSide = 1 << 13;
    static std::once_flag limited;
    std::call_once(limited, [] {
        Imf::Header::setMaxImageSize(longestSide, longestSide);
        Imf::Header::setMaxTileSize(longestTileSide, longestTileSide);
    });

    stream.readInt32(); // the signature
    int version = int(stream.readInt32());
    const int64_t start = stream.tell();
    while (checkAttributes(stream, gaps) && Imf::isMultiPart(version)) { }
    stream.seek(start);
    EXR_IStream input(stream, gaps);
    Imf::Header header;
    header.readFrom(input, version);
    stream.seek(0);

    for (const KXRect &window : {rectOf(header.dataWindow()), rectOf(header.displayWindow())}) {
        if (window.size().isEmpty() || std::max(window.width, window.height) > longestSide)
            throw std::runtime_error("The picture has an impossible size");
        checkPixels(stream, uint64_t(window.width), uint64_t(window.height));
    }
    constexpr uint64_t mostRowsOfBlock = 256;
    const KXRect stored = rectOf(header.dataWindow());
    uint64_t rowBytes = 0;
    for (auto channel = header.channels().begin(); channel != header.channels().end(); ++channel)
        rowBytes += uint64_t(stored.width) * sizeof(float);
    stream.checkMemory(rowBytes * std::min(mostRowsOfBlock, uint64_t(stored.height)));
    return header;
}

// Some rows or columns, in the coordinates that both windows share.
struct Span {
    int64_t start;
    int64_t length;
};

Span common(const Span &a, const Span &b)
{
    const int64_t start = std::max(a.start, b.start);
    return {start, std::min(a.start + a.length, b.start + b.length) - start};
}

// The picture is what the display window shows. What the file stores may be less, or reach beyond its edges.
class Picture {
public:
    Picture(IOStream &stream, const Gaps &gaps, const std::string &layer)
        : m_stream(stream, gaps)
        , m_file(m_stream, layer)
        , m_shown(rectOf(m_file.displayWindow()))
        , m_stored(rectOf(m_file.dataWindow()))
        , m_columns(common({m_shown.x, m_shown.width}, {m_stored.x, m_stored.width}))
    {
        // Small parts of large pictures are common, specks on a continent are damage.
        constexpr int64_t alwaysAllowed = 64 << 20;
        if (size().area() > std::max(alwaysAllowed, 16 * m_stored.size().area()))
            throw std::runtime_error("The picture is too large for its data");
    }

    KXSize size() const { return m_shown.size(); }

    // Four samples a pixel. Where nothing is stored they are zero.
    std::vector<float> rows(int top, int count)
    {
        std::vector<float> pixels(size_t(m_shown.width) * size_t(count) * 4);
        const Span rows = common({m_shown.y + top, count}, {m_stored.y, m_stored.height});
        if (rows.length <= 0 || m_columns.length <= 0)
            return pixels;
        readLight(rows);
        for (int64_t y = 0; y < rows.length; ++y) {
            const Imf::Rgba *light = &m_light[size_t(y * m_stored.width + m_columns.start - m_stored.x)];
            const int64_t row = rows.start + y - m_shown.y - top;
            float *pixel = &pixels[size_t(row * m_shown.width + m_columns.start - m_shown.x) * 4];
            for (int64_t x = 0; x < m_columns.length; ++x)
                showPixel(light[x], m_coded, pixel + x * 4);
        }
        return pixels;
    }

private:
    void readLight(const Span &rows)
    {
        m_light.resize(size_t(rows.length * m_stored.width), Imf::Rgba(0, 0, 0, 0));
        // OpenEXR counts from the origin of the coordinates, which may lie far outside the buffer.
        const int64_t before = rows.start * m_stored.width + m_stored.x;
        const auto origin =
            reinterpret_cast<uintptr_t>(m_light.data()) - uintptr_t(before) * sizeof(Imf::Rgba);
        m_file.setFrameBuffer(reinterpret_cast<Imf::Rgba *>(origin), 1, size_t(m_stored.width));
        try {
            m_file.readPixels(int(rows.start), int(rows.start + rows.length - 1));
        } catch (const Iex::BaseExc &) {
            throw EndOfData(); // damaged from here on
        }
    }

    EXR_IStream m_stream;
    Imf::RgbaInputFile m_file;
    const KXRect m_shown;
    const KXRect m_stored;
    const Span m_columns;
    const std::vector<float> &m_coded = codedLight();
    std::vector<Imf::Rgba> m_light;
};

} // namespace

bool EXRImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("\x76\x2f\x31\x01"sv);
}

void EXRImageSource::loadImageData()
{
    Gaps gaps;
    const Imf::Header header = readHeader(stream(), gaps);
    Picture picture(stream(), gaps, shownLayer(header.channels()));
    const KXSize size = picture.size();
    createFrame({.fullSize = size,
        .format = {.planes = 4, .type = BitmapType::Float, .alpha = true, .colorModel = ColorModel::RGB}});
    setUTI("com.ilm.openexr-image");

    constexpr int bandRows = 64;
    for (int top = 0; top < size.height; top += bandRows) {
        checkAborting();
        const int rows = std::min(bandRows, size.height - top);
        writer().writeLines(picture.rows(top, rows).data(), size_t(size.width) * 4 * sizeof(float), rows);
    }
}

} // namespace KXImageIO
