#include "SVGImageSource.h"

#include "DocumentProcess.h"
#include "ImageSourceFactory.h"
#include "Samples.h"
#include "WholeFile.h"
#include "inflated.h"

#include <algorithm>
#include <string>
#include <vector>

namespace KXImageIO {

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

// Enough of the file to tell, with the markup in single bytes.
static std::string beginningOf(const Probe &probe)
{
    constexpr size_t longestProlog = 64 * 1024; // comments name the licence
    std::vector<uint8_t> bytes(longestProlog);
    probe.stream.seek(0);
    bytes.resize(probe.stream.read(bytes.data(), bytes.size()));
    std::string text = unpacked({reinterpret_cast<const char *>(bytes.data()), bytes.size()}, longestProlog);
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
        if (text.empty()) // what follows, only the decoder can tell
            return true;
    }
    const std::string_view root = text.substr(0, text.find_first_of(" \t\r\n/>"));
    return root == "<svg" || (root.starts_with('<') && root.ends_with(":svg")); // of any name space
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
    const SharedMemory file(WholeFile(stream()).bytes());
    DocumentProcess drawing("vosk-svg", file.descriptor(), stopToken());
    const KXSize fullSize = drawing.pages().at(0);
    const KXSize size = flags().getScaledSize(fullSize);
    checkMemory(uint64_t(size.area()) * 4);

    createFrame({.fullSize = fullSize,
        .imageSize = size,
        .format = {.planes = 4, .alpha = true, .colorModel = ColorModel::RGB}});
    setUTI("public.svg-image");
    checkAborting();
    const auto pixels = drawing.draw(0, size, stopToken());
    const auto *rows = reinterpret_cast<const uint32_t *>(pixels->room().data());
    std::vector<uint8_t> row(size_t(size.width) * 4);
    for (int y = 0; y < size.height; ++y) {
        convertPixels(rows + size_t(y) * size_t(size.width), row);
        writer().writeLine<uint8_t>(row);
    }
}

} // namespace KXImageIO
