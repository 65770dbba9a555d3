#include "SVGImageSource.h"

#include "Handle.h"
#include "ImageSourceFactory.h"
#include "Samples.h"
#include "WholeFile.h"

#include <algorithm>
#include <cairo.h>
#include <cmath>
#include <librsvg/rsvg.h>
#include <optional>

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

bool SVGImageSource::checkImageFormat(const Probe &probe)
{
    std::string_view text = probe.text();
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    for (;;) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
        const size_t end = endOfProlog(text);
        if (end == 0)
            return text.starts_with("<svg") || text.starts_with("<svg:svg");
        text.remove_prefix(end);
    }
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
    const WholeFile file(stream);
    Drawing drawing(rsvg_handle_new_from_data(file.data(), file.size(), nullptr));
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

// What the drawing declares. A side that is left out follows from the shape of the view box.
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
    if (!hasViewBox || viewBox.width <= 0 || viewBox.height <= 0)
        return {};
    if (const auto given = hasWidth ? pixels(width) : std::nullopt)
        return {*given, *given * viewBox.height / viewBox.width};
    if (const auto given = hasHeight ? pixels(height) : std::nullopt)
        return {*given * viewBox.width / viewBox.height, *given};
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
