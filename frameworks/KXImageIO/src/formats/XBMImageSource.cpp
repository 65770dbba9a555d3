#include "XBMImageSource.h"

#include "ImageSourceFactory.h"
#include "textFields.h"

#include <cctype>
#include <charconv>
#include <sstream>

namespace KXImageIO {

namespace {

// What the array's first line starts with, up to its name.
constexpr struct {
    std::string_view declaration;
    int bitsPerNumber;
} arrays[] = {{"static short ", 16}, {"static char ", 8}, {"static unsigned char ", 8}};

// "0x1F", or without its prefix.
unsigned takeHexNumber(ByteCursor &source, unsigned largest)
{
    while (!std::isxdigit(source.peek()))
        source.takeByte();
    std::string digits;
    while (std::isalnum(source.peek()))
        digits += char(source.takeByte());
    if (digits.starts_with("0x") || digits.starts_with("0X"))
        digits.erase(0, 2);
    unsigned number = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    if (error != std::errc() || end != digits.data() + digits.size() || number > largest)
        throw std::runtime_error("Syntax error");
    return number;
}

} // namespace

bool XBMImageSource::checkImageFormat(const Probe &probe)
{
    // Some programs put a comment first.
    std::string_view source = probe.text();
    if (source.starts_with("/*")) {
        source.remove_prefix(std::min(source.find("*/"), source.size()));
        source.remove_prefix(std::min(source.find('#'), source.size()));
    }
    return source.starts_with("#define");
}

void XBMImageSource::loadImageHeader()
{
    m_source.emplace(stream());
    m_numbers = ByteCursor(m_source->bytes());
    while (m_bitsPerNumber == 0) {
        const std::string line = readLine(m_numbers);
        readDefinition(line);
        for (const auto &array : arrays) {
            if (line.starts_with(array.declaration) && line.find('{') != line.npos)
                m_bitsPerNumber = array.bitsPerNumber;
        }
    }
    createFrame({.fullSize = {m_width, m_height}, .format = {.planes = 1, .type = BitmapType::Bit1}});
    setUTI("public.xbm");
}

// "#define name_width 16"
void XBMImageSource::readDefinition(const std::string &line)
{
    std::istringstream words(line);
    std::string define;
    std::string name;
    int value = 0;
    if (!(words >> define >> name >> value) || define != "#define")
        return;
    name.erase(0, name.rfind('_') + 1);
    if (name == "width")
        m_width = value;
    if (name == "height")
        m_height = value;
}

// Bits run from the lowest to the highest, and set ones are black. Each row starts with a new number.
void XBMImageSource::loadImageData()
{
    std::vector<uint8_t> row(size_t(m_width), 0);
    const unsigned largest = (1U << m_bitsPerNumber) - 1;
    unsigned bits = 0;
    for (int y = 0; y < m_height; ++y) {
        checkAborting();
        for (int x = 0; x < m_width; ++x) {
            if (x % m_bitsPerNumber == 0)
                bits = takeHexNumber(m_numbers, largest);
            row[size_t(x)] = bits >> (x % m_bitsPerNumber) & 1 ? 0 : 255;
        }
        writer().writeLine<uint8_t>(row);
    }
}

} // namespace KXImageIO
