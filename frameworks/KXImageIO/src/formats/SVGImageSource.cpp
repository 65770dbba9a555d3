#include "SVGImageSource.h"

#include "Handle.h"
#include "ImageSourceFactory.h"
#include "Samples.h"
#include "WholeFile.h"
#include "inflated.h"

#include <algorithm>
#include <cairo.h>
#include <cmath>
#include <librsvg/rsvg.h>
#include <optional>
#include <string>
#include <vector>

namespace KXImageIO {

static constexpr double Resolution = 96; // dots an inch
// The longest side that cairo draws, and the most memory that a drawing may take: a few bytes of text can ask
// for any size.
static constexpr double LargestSide = 32767;
static constexpr double LargestArea = 1 << 27;

// Where the text goes on after a declaration, comment or document type that starts it.
static size_t endOfProlog(std::string_view text)
{
    const auto after = [&](std::string_view end, size_t from = 0) {
        const size_t position = text.find(end, from);
        return position == text.npos ? text.size() : position + end.size();
    };
    if (text.starts_with("<?"))
        return after("?>");
    if (text.starts_with("<!--"))
        return after("-->");
    if (!text.starts_with("<!DOCTYPE"))
        return 0;
    // Entities stand in brackets within the document type.
    const size_t brackets = text.find('[');
    return brackets < text.find('>') ? after(">", after("]", brackets)) : after(">");
}

// Drawings are often packed. A small file may unpack to any size, hence the limit.
static std::string unpackedText(std::span<const uint8_t> file, size_t most)
{
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    return text.starts_with("\x1F\x8B") ? inflated(text, most) : std::string(text.substr(0, most));
}

// Enough of the file to tell, with the markup in single bytes.
static std::string beginningOf(const Probe &probe)
{
    constexpr size_t longestProlog = 64 * 1024; // comments name the licence
    std::vector<uint8_t> bytes(longestProlog);
    probe.stream.seek(0);
    bytes.resize(probe.stream.read(bytes.data(), bytes.size()));
    std::string text = unpackedText(bytes, longestProlog);
    std::erase(text, '\0'); // of UTF-16
    return text;
}

static bool mayBeMarkup(const Probe &probe)
{
    using namespace std::string_view_literals;
    constexpr std::string_view packedOrMarked[] = {
        "\x1F\x8B", "\xEF\xBB\xBF", "\xFF\xFE", "\xFE\xFF", "\0<"sv};
    const size_t first = probe.text().find_first_not_of(" \t\r\n");
    return probe.startsWith("<", std::min(first, probe.header.size()))
        || std::ranges::any_of(packedOrMarked, [&](auto mark) { return probe.startsWith(mark); });
}

bool SVGImageSource::checkImageFormat(const Probe &probe)
{
    if (!mayBeMarkup(probe))
        return false;
    const std::string beginning = beginningOf(probe);
    std::string_view text = beginning;
    text.remove_prefix(std::min(text.find('<'), text.size())); // marks of the encoding
    while (const size_t end = endOfProlog(text)) {
        text.remove_prefix(end);
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    }
    const std::string_view root = text.substr(0, text.find_first_of(" \t\r\n/>"));
    return root == "<svg" || (root.starts_with('<') && root.ends_with(":svg")); // of any name space
}

namespace {

struct DrawingSize {
    double width = 32;
    double height = 32;
};

using Drawing = Handle<RsvgHandle, g_object_unref>;
using Surface = Handle<cairo_surface_t, cairo_surface_destroy>;

} // namespace

// Without a base address the renderer loads nothing from outside the file.
static Drawing parse(IOStream &stream)
{
    constexpr size_t longestText = 256 << 20;
    const std::string text = unpackedText(WholeFile(stream).bytes(), longestText);
    Drawing drawing(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8 *>(text.data()), text.size(), nullptr));
    if (!drawing)
        throw std::runtime_error("Damaged SVG drawing");
    rsvg_handle_set_dpi(drawing.get(), Resolution);
    return drawing;
}

// None for a share of a window that isn't there.
static std::optional<double> pixels(const RsvgLength &length)
{
    static constexpr std::pair<RsvgUnit, double> units[] = {{RSVG_UNIT_PX, 1}, {RSVG_UNIT_IN, Resolution},
        {RSVG_UNIT_CM, Resolution / 2.54}, {RSVG_UNIT_MM, Resolution / 25.4}, {RSVG_UNIT_PT, Resolution / 72},
        {RSVG_UNIT_PC, Resolution / 6}};
    const auto unit = std::ranges::find(units, length.unit, &std::pair<RsvgUnit, double>::first);
    return unit == std::end(units) ? std::nullopt : std::optional(length.length * unit->second);
}

// How far the drawing reaches. Shares of a window count as shares of this side.
static DrawingSize extent(RsvgHandle *drawing, double side)
{
    const RsvgRectangle window{0, 0, side, side};
    RsvgRectangle ink{};
    rsvg_handle_get_geometry_for_layer(drawing, nullptr, &window, &ink, nullptr, nullptr);
    const DrawingSize size{ink.x + ink.width, ink.y + ink.height};
    return size.width > 0 && size.height > 0 ? size : DrawingSize();
}

// What the drawing declares. A side that is left out follows from the shape of the view box, or from what is
// drawn.
static DrawingSize naturalSize(RsvgHandle *drawing)
{
    DrawingSize size;
    if (rsvg_handle_get_intrinsic_size_in_pixels(drawing, &size.width, &size.height))
        return size;
    RsvgLength width, height;
    RsvgRectangle viewBox;
    gboolean hasWidth, hasHeight, hasViewBox;
    rsvg_handle_get_intrinsic_dimensions(
        drawing, &hasWidth, &width, &hasHeight, &height, &hasViewBox, &viewBox);
    const DrawingSize given{
        hasWidth ? pixels(width).value_or(0) : 0, hasHeight ? pixels(height).value_or(0) : 0};
    if (!hasViewBox || viewBox.width <= 0 || viewBox.height <= 0) {
        if (!given.width && !given.height)
            return {};
        const DrawingSize drawn = extent(drawing, given.width ? given.width : given.height);
        return {given.width ? given.width : drawn.width, given.height ? given.height : drawn.height};
    }
    if (given.width)
        return {given.width, given.width * viewBox.height / viewBox.width};
    if (given.height)
        return {given.height * viewBox.width / viewBox.height, given.height};
    return {viewBox.width, viewBox.height};
}

// Pixels of the full-size picture to a unit of the drawing: 1, unless that is too large to draw.
static double scaleOf(DrawingSize natural)
{
    return std::min({1.0, LargestSide / std::max(natural.width, natural.height),
        std::sqrt(LargestArea / (natural.width * natural.height))});
}

static Surface draw(RsvgHandle *drawing, DrawingSize natural, KXSize size, double scaleX, double scaleY)
{
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size.width, size.height));
    const Handle<cairo_t, cairo_destroy> context(cairo_create(surface.get()));
    cairo_scale(context.get(), scaleX, scaleY);
    const RsvgRectangle viewport{0, 0, natural.width, natural.height};
    if (!rsvg_handle_render_document(drawing, context.get(), &viewport, nullptr)
        || cairo_status(context.get()) != CAIRO_STATUS_SUCCESS)
        throw std::runtime_error("The SVG drawing can't be drawn");
    cairo_surface_flush(surface.get());
    return surface;
}

// Cairo's pixels have alpha in the highest bits, then red, green and blue, which are multiplied by it.
static void convertPixels(const uint32_t *pixels, std::span<uint8_t> row)
{
    for (size_t i = 0; i < row.size(); i += 4, ++pixels) {
        row[i] = uint8_t(*pixels >> 16);
        row[i + 1] = uint8_t(*pixels >> 8);
        row[i + 2] = uint8_t(*pixels);
        row[i + 3] = uint8_t(*pixels >> 24);
    }
    makeAlphaStraight(row.data(), row.size() / 4, 4);
}

void SVGImageSource::loadImageData()
{
    const Drawing drawing = parse(stream());
    const DrawingSize natural = naturalSize(drawing.get());
    if (!(natural.width > 0 && natural.height > 0))
        throw std::runtime_error("The SVG drawing has no size");
    const double scale = scaleOf(natural);
    const KXSize fullSize{std::max(1, int(natural.width * scale)), std::max(1, int(natural.height * scale))};
    const KXSize size = flags().getScaledSize(fullSize);
    holdMemory(uint64_t(size.area()) * 4);
    const Surface surface = draw(drawing.get(), natural, size, scale * size.width / fullSize.width,
        scale * size.height / fullSize.height);

    createFrame({.fullSize = fullSize,
        .imageSize = size,
        .format = {.planes = 4, .alpha = true, .colorModel = ColorModel::RGB}});
    setUTI("public.svg-image");
    const uint8_t *pixels = cairo_image_surface_get_data(surface.get());
    const int rowBytes = cairo_image_surface_get_stride(surface.get());
    std::vector<uint8_t> row(size_t(size.width) * 4);
    for (int y = 0; y < size.height; ++y) {
        convertPixels(reinterpret_cast<const uint32_t *>(pixels + size_t(y) * rowBytes), row);
        writer().writeLine<uint8_t>(row);
    }
}

} // namespace KXImageIO
