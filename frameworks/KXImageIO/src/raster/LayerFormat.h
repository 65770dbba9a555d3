#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace KXImageIO {

class BitmapConverter;

// How a file stores its samples. A layer holds them as bytes (up to 8 bits), as 16-bit numbers or as floats
// (all others).
enum class BitmapType {
    Unknown = -1,
    Bit1 = 0,
    Bit2 = 1,
    Bit4 = 2,
    UInt8 = 3,
    UInt16 = 4,
    UInt24 = 5,
    UInt32 = 6,
    Float = 7,
    Double = 8,
};

enum class ColorModel {
    ByPlanes = 0, // one plane is grey, four without alpha are CMYK, all others RGB
    Grey = 1,
    RGB = 2,
    CMYK = 4,
    Lab = 6,
    XYZ = 7,
    Indexed = 8,
    Bitmap = 9,
    PortableGrey = 10,
};

struct Color {
    uint8_t red = 0;
    uint8_t green = 0;
    uint8_t blue = 0;
    uint8_t alpha = 255;
    bool operator==(const Color &) const = default;
};

using Palette = std::vector<Color>;
using ICCProfile = std::vector<uint8_t>;

// What the samples of a layer mean. It is known before the first row is written, and never changes.
struct LayerFormat {
    int planes = 3;
    BitmapType type = BitmapType::UInt8;
    bool alpha = false; // the last plane is alpha; colours are not multiplied by it
    ColorModel colorModel = ColorModel::ByPlanes;
    std::shared_ptr<const ICCProfile> profile = {};
    std::shared_ptr<const Palette> palette = {}; // the first plane of the rows written selects its entries
    std::shared_ptr<const BitmapConverter> converter = {}; // makes RGB of samples that no profile describes
    int horizontalResolution = 72; // dots an inch
    int verticalResolution = 72;
};

} // namespace KXImageIO
