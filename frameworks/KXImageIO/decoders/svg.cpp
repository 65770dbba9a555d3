// Draws SVG documents for DocumentProcess: one page, in cairo's pixels.

#include "serveDocuments.h"

#include "Handle.h"
#include "inflated.h"

#include <algorithm>
#include <cairo.h>
#include <cmath>
#include <cstdlib>
#include <fontconfig/fontconfig.h>
#include <librsvg/rsvg.h>
#include <optional>
#include <stdexcept>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace KXImageIO;

namespace {

constexpr double Resolution = 96; // dots an inch
// The longest side that cairo draws, and the most memory that a drawing may take: a few bytes of text can ask
// for any size.
constexpr double LargestSide = 32767;
constexpr double LargestArea = 1 << 27;

struct DrawingSize {
    double width = 32;
    double height = 32;
};

using Drawing = Handle<RsvgHandle, g_object_unref>;
using Surface = Handle<cairo_surface_t, cairo_surface_destroy>;

// Without a base address the renderer loads nothing from outside the file.
Drawing parse(int file)
{
    constexpr size_t longestText = 256 << 20;
    struct stat status { };
    fstat(file, &status);
    const auto size = size_t(status.st_size);
    void *bytes = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    if (bytes == MAP_FAILED)
        throw std::runtime_error("The SVG drawing can't be read");
    const std::string text = unpacked({static_cast<const char *>(bytes), size}, longestText);
    munmap(bytes, size);
    Drawing drawing(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8 *>(text.data()), text.size(), nullptr));
    if (!drawing)
        throw std::runtime_error("Damaged SVG drawing");
    rsvg_handle_set_dpi(drawing.get(), Resolution);
    return drawing;
}

// None for a share of a window that isn't there.
std::optional<double> pixels(const RsvgLength &length)
{
    constexpr std::pair<RsvgUnit, double> units[] = {{RSVG_UNIT_PX, 1}, {RSVG_UNIT_IN, Resolution},
        {RSVG_UNIT_CM, Resolution / 2.54}, {RSVG_UNIT_MM, Resolution / 25.4}, {RSVG_UNIT_PT, Resolution / 72},
        {RSVG_UNIT_PC, Resolution / 6}};
    const auto unit = std::ranges::find(units, length.unit, &std::pair<RsvgUnit, double>::first);
    return unit == std::end(units) ? std::nullopt : std::optional(length.length * unit->second);
}

// How far the drawing reaches. Shares of a window count as shares of this side.
DrawingSize extent(RsvgHandle *drawing, double side)
{
    const RsvgRectangle window{0, 0, side, side};
    RsvgRectangle ink{};
    rsvg_handle_get_geometry_for_layer(drawing, nullptr, &window, &ink, nullptr, nullptr);
    const DrawingSize size{ink.x + ink.width, ink.y + ink.height};
    return size.width > 0 && size.height > 0 ? size : DrawingSize();
}

// What the drawing declares. A side that is left out follows from the shape of the view box, or from what is
// drawn.
DrawingSize naturalSize(RsvgHandle *drawing)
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
double scaleOf(DrawingSize natural)
{
    return std::min({1.0, LargestSide / std::max(natural.width, natural.height),
        std::sqrt(LargestArea / (natural.width * natural.height))});
}

class SVG : public Document {
public:
    explicit SVG(int file)
        : m_drawing(parse(file))
        , m_natural(naturalSize(m_drawing.get()))
        , m_scale(scaleOf(m_natural))
    {
        if (!(m_natural.width > 0 && m_natural.height > 0))
            throw std::runtime_error("The SVG drawing has no size");
    }

    std::vector<PageSize> pages() override { return {fullSize()}; }

    void draw(int, PageSize size, uint8_t *pixels) override
    {
        const Surface surface(cairo_image_surface_create_for_data(
            pixels, CAIRO_FORMAT_ARGB32, size.width, size.height, size.width * 4));
        const Handle<cairo_t, cairo_destroy> context(cairo_create(surface.get()));
        cairo_scale(context.get(), m_scale * size.width / fullSize().width,
            m_scale * size.height / fullSize().height);
        const RsvgRectangle viewport{0, 0, m_natural.width, m_natural.height};
        if (!rsvg_handle_render_document(m_drawing.get(), context.get(), &viewport, nullptr)
            || cairo_status(context.get()) != CAIRO_STATUS_SUCCESS)
            throw std::runtime_error("The SVG drawing can't be drawn");
        cairo_surface_flush(surface.get());
    }

private:
    PageSize fullSize() const
    {
        return {std::max(1, int(m_natural.width * m_scale)), std::max(1, int(m_natural.height * m_scale))};
    }

    const Drawing m_drawing;
    const DrawingSize m_natural;
    const double m_scale;
};

void drawNothing()
{
    constexpr std::string_view text = "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'>"
                                      "<path fill='#abc' d='M0 0L9 9L0 9Z' opacity='.5'/></svg>";
    const int file = memfd_create("nothing", MFD_CLOEXEC);
    if (write(file, text.data(), text.size()) != ssize_t(text.size()))
        return;
    uint32_t pixels[9 * 9] = {};
    SVG(file).draw(0, {9, 9}, reinterpret_cast<uint8_t *>(pixels));
    close(file);
}

} // namespace

int main()
{
    // As many threads on any machine, since they share the memory.
    setenv("RAYON_NUM_THREADS", "4", true);
    // What the libraries do but once takes longer than most drawings. A text would start a thread.
    FcInit();
    drawNothing();
    serveDocuments([](int file) -> std::unique_ptr<Document> { return std::make_unique<SVG>(file); });
}
