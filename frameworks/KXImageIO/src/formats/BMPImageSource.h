/*
 * Declares the bitmap reader and the state that its header step hands to its pixel step.
 */
#pragma once

#include "BitmapImageSource.h"
#include "ByteCursor.h"

#include <array>

namespace KXImageIO {

struct Probe;

// Bitmaps of Windows and OS/2.
class BMPImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    using Loader = void (BMPImageSource::*)();
    enum Compression : uint32_t { None = 0, RLE8 = 1, RLE4 = 2, BitFields = 3, AlphaBitFields = 6 };

    void readInfoHeader();
    void readCoreHeader(ByteCursor header);
    void readWindowsHeader(ByteCursor header);
    void readMasks();
    void readPalette();
    void readProfile();
    LayerFormat layerFormat() const;
    // Also true for depths that don't exist, such as 0; loader() has to turn those away first.
    bool hasPalette() const { return m_bits <= 8; }

    // Throws when the kind of pixels is unknown.
    Loader loader() const;
    size_t rowBytes() const;
    bool usesAlpha(uint32_t mask);
    void loadIndices();
    void loadRunLengths();
    void loadColors();
    void loadMaskedColors();

    // Set by loadImageHeader and called by loadImageData.
    Loader m_load = nullptr;
    // Counts its own 4 bytes. Taken from the position after the header, it gives the header's
    // start.
    uint32_t m_headerSize = 0;
    uint32_t m_pixelOffset = 0;
    int m_width = 0;
    int m_height = 0;
    RowOrder m_order = RowOrder::BottomUp;
    int m_bits = 0;
    uint32_t m_compression = None;
    // 0 stands for a full palette, 256 entries at 8 bits.
    uint32_t m_colorsUsed = 0;
    int m_horizontalResolution = 72;
    int m_verticalResolution = 72;
    // An alpha mask of 0 means that there is no alpha.
    std::array<uint32_t, 4> m_masks{}; // red, green, blue, alpha
    // Stays null above 8 bits a pixel.
    std::shared_ptr<Palette> m_palette;
    std::shared_ptr<ICCProfile> m_profile;
};

} // namespace KXImageIO
