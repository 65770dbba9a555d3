#include "XPMImageSource.h"

#include "ImageSourceFactory.h"
#include "TagText.h"
#include "X11ColorMap.h"

#include <charconv>
#include <sstream>

namespace KXImageIO {

namespace {

// One, two, three or four digits a colour.
Color hexColor(std::string_view digits)
{
    const size_t length = digits.size() / 3;
    if (digits.size() % 3 != 0 || length < 1 || length > 4)
        throw std::runtime_error("Improperly formed hex color value");
    auto component = [&](size_t i) {
        const char *start = digits.data() + i * length;
        unsigned value = 0;
        if (std::from_chars(start, start + length, value, 16).ptr != start + length)
            throw std::runtime_error("Improperly formed hex color value");
        return uint8_t(length == 1 ? value * 17 : value >> (4 * (length - 2)));
    };
    return {component(0), component(1), component(2)};
}

// A value without its spaces: "#FF8000", "None" or "LightGoldenrod".
Color colorOf(const std::string &value)
{
    if (value.starts_with('#'))
        return hexColor(std::string_view(value).substr(1));
    const std::string name = inSmallLetters(value);
    if (name == "none")
        return {255, 255, 255, 0};
    auto found = std::ranges::lower_bound(X11ColorMap, std::string_view(name), {}, &NamedColor::name);
    if (found == X11ColorMap.end() || found->name != name)
        throw std::runtime_error("Unknown color name '" + value + "'");
    return found->color;
}

} // namespace

bool XPMImageSource::checkImageFormat(const Probe &probe)
{
    return probe.text().find("/* XPM */") != std::string_view::npos;
}

void XPMImageSource::loadImageHeader()
{
    m_source.emplace(stream());
    m_rest = {reinterpret_cast<const char *>(m_source->data()), m_source->size()};
    m_rest.remove_prefix(std::min(m_rest.find('{'), m_rest.size()));

    std::istringstream values{std::string(readString())};
    size_t colorCount = 0;
    if (!(values >> m_width >> m_height >> colorCount >> m_keyLength) || colorCount == 0 || m_keyLength == 0)
        throw std::runtime_error("Improperly formed info string");
    while (m_colors->size() < colorCount)
        readColor();

    LayerFormat format{.planes = 4, .alpha = true};
    m_indexed = colorCount <= 256;
    if (m_indexed)
        format = {.planes = 1, .colorModel = ColorModel::Indexed, .palette = m_colors};
    createFrame({.fullSize = {m_width, m_height}, .format = format});
    setUTI("public.xpm");
}

std::string_view XPMImageSource::readString()
{
    const size_t start = m_rest.find('"');
    const size_t end = start == m_rest.npos ? start : m_rest.find('"', start + 1);
    if (end == m_rest.npos)
        throw EndOfData();
    auto string = m_rest.substr(start + 1, end - start - 1);
    m_rest.remove_prefix(end + 1);
    return string;
}

// The key, then a value for each kind of screen, of which "c" has colours: "X c light blue m white"
void XPMImageSource::readColor()
{
    constexpr std::string_view screens[] = {"c", "m", "g", "g4", "s"};
    const std::string_view definition = readString();
    const std::string_view key = definition.substr(0, m_keyLength);
    std::istringstream words{std::string(definition.substr(key.size()))};
    std::string value;
    bool isColor = false;
    for (std::string word; words >> word;) {
        if (std::ranges::find(screens, word) != std::end(screens))
            isColor = word == "c";
        else if (isColor)
            value += word;
    }
    if (value.empty())
        throw std::runtime_error("Only color visuals are supported");
    m_indices.insert_or_assign(key, m_colors->size());
    m_colors->push_back(colorOf(value));
}

size_t XPMImageSource::indexOf(std::string_view key) const
{
    auto found = m_indices.find(key);
    return found == m_indices.end() ? 0 : found->second;
}

void XPMImageSource::loadImageData()
{
    std::vector<uint8_t> row;
    for (int y = 0; y < m_height; ++y) {
        checkAborting();
        const std::string_view keys = readString();
        row.clear();
        for (size_t x = 0; x < size_t(m_width); ++x) {
            const size_t index = indexOf(keys.substr(std::min(x * m_keyLength, keys.size()), m_keyLength));
            const Color &color = (*m_colors)[index];
            if (m_indexed)
                row.push_back(uint8_t(index));
            else
                row.insert(row.end(), {color.red, color.green, color.blue, color.alpha});
        }
        writer().writeLine<uint8_t>(row);
    }
}

} // namespace KXImageIO
