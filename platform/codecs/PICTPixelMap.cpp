#include "PICTPixelMap.h"

#include "unpackBits.h"

#include <algorithm>
#include <bit>

using namespace KXImageIO;

KXRect takePICTRect(ByteCursor &file)
{
    const auto take = [&] { return int(int16_t(file.takeBigEndian(2))); };
    const int top = take(), left = take(), bottom = take(), right = take();
    return {left, top, right - left, bottom - top};
}

PICTPixelMap::PICTPixelMap(ByteCursor &file, bool isDirect, bool isPacked)
{
    enum Packing { Default = 0, None = 1, WithoutPadding = 2 };
    constexpr uint64_t hasColors = 0x8000;
    const uint64_t head = file.takeBigEndian(2);
    size_t rowBytes = head & 0x7FFF;
    m_bounds = takePICTRect(file);
    uint64_t packing = Default;
    if (isDirect || head & hasColors) {
        file.take(2); // version
        packing = file.takeBigEndian(2);
        file.take(14); // packed size, resolutions, kind of pixels
        m_bits = int(file.takeBigEndian(2));
        m_components = int(file.takeBigEndian(2));
        file.take(14); // bits of a component, and what only a running program needs
        if (!isDirect)
            readColorTable(file);
    }
    const size_t width = size_t(m_bounds.width);
    const bool isKnown = std::has_single_bit(unsigned(m_bits)) && m_bits <= 32 && isDirect == (m_bits >= 16);
    if (m_bounds.size().isEmpty() || !isKnown || rowBytes * 8 < width * size_t(m_bits))
        throw EndOfData("Damaged PICT picture");

    const bool isShort = rowBytes < 8;
    m_isPacked = isPacked && !isShort && (!isDirect || (packing != None && packing != WithoutPadding));
    if (m_bits == 32 && packing == WithoutPadding && !isShort) {
        m_bits = 24;
        rowBytes = width * 3;
    }
    m_row.resize(rowBytes);
    m_colors.resize(width);
}

void PICTPixelMap::readColorTable(ByteCursor &file)
{
    constexpr uint64_t ofDevice = 0x8000; // its entries stand in order, whatever they say
    file.take(4); // seed
    const bool isInOrder = file.takeBigEndian(2) & ofDevice;
    const size_t count = uint16_t(file.takeBigEndian(2) + 1);
    m_palette.assign(256, {});
    for (size_t i = 0; i < count; ++i) {
        const size_t index = file.takeBigEndian(2);
        const auto color = file.take(6);
        m_palette[(isInOrder ? i : index) % 256] = {color[0], color[2], color[4]};
    }
}

// That of a long row takes two bytes. Some programs go by the row without its fourth component; a row so
// short can't have a length of two bytes that begins above 1.
size_t PICTPixelMap::takeLengthOfRow(ByteCursor &file) const
{
    constexpr size_t longestShortRow = 250;
    const size_t first = file.takeByte();
    const bool mayBeShort = m_bits == 32 && m_components == 3 && m_colors.size() * 3 <= longestShortRow;
    return m_row.size() <= longestShortRow || (mayBeShort && first > 1) ? first
                                                                        : first << 8 | file.takeByte();
}

std::span<const Color> PICTPixelMap::takeRow(ByteCursor &file)
{
    if (m_isPacked)
        unpackBits(file.take(takeLengthOfRow(file)), m_row, m_bits == 16 ? 2 : 1);
    else
        std::ranges::copy(file.take(m_row.size()), m_row.begin());
    for (size_t x = 0; x < m_colors.size(); ++x)
        m_colors[x] = colorAt(x);
    return m_colors;
}

Color PICTPixelMap::colorAt(size_t x) const
{
    if (m_bits <= 8) {
        const size_t bit = x * size_t(m_bits);
        return m_palette[m_row[bit / 8] >> (8 - m_bits - bit % 8) & ((1u << m_bits) - 1)];
    }
    if (m_bits == 16) {
        const int value = m_row[2 * x] << 8 | m_row[2 * x + 1];
        const auto scaled = [](int bits) { return uint8_t(((bits & 31) * 255 + 15) / 31); };
        return {scaled(value >> 10), scaled(value >> 5), scaled(value)};
    }
    // A packed row holds one component after the other, any other whole pixels. Alpha or padding is first.
    const bool hasAlpha = m_bits == 32 && m_components == 4;
    const size_t step = m_isPacked ? m_colors.size() : 1;
    const uint8_t *first = &m_row[m_isPacked ? x : x * size_t(m_bits / 8)];
    const uint8_t *red = first + (hasAlpha || (m_bits == 32 && !m_isPacked) ? step : 0);
    return {red[0], red[step], red[2 * step], hasAlpha ? *first : uint8_t(255)};
}
