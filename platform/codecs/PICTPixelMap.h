#pragma once

#include "ByteCursor.h"
#include "KXRect.h"
#include "LayerFormat.h"

#include <span>
#include <vector>

KXImageIO::KXRect takePICTRect(KXImageIO::ByteCursor &file);

// One block of pixels in a PICT drawing, from its row length on: its description, and then its rows.
class PICTPixelMap {
public:
    // Direct pixels hold colours, the others indices into a table that follows the description.
    PICTPixelMap(KXImageIO::ByteCursor &file, bool isDirect, bool isPacked);

    const KXImageIO::KXRect &bounds() const { return m_bounds; }
    // Valid until the next call.
    std::span<const KXImageIO::Color> takeRow(KXImageIO::ByteCursor &file);

private:
    void readColorTable(KXImageIO::ByteCursor &file);
    size_t takeLengthOfRow(KXImageIO::ByteCursor &file) const;
    KXImageIO::Color colorAt(size_t x) const;

    KXImageIO::KXRect m_bounds;
    int m_bits = 1; // a pixel
    int m_components = 1;
    bool m_isPacked = false;
    KXImageIO::Palette m_palette{{255, 255, 255}, {0, 0, 0}};
    std::vector<uint8_t> m_row; // unpacked
    std::vector<KXImageIO::Color> m_colors;
};
