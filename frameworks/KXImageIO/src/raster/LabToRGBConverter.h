#pragma once

#include "BitmapConverter.h"
#include "LayerFormat.h"

#include <array>

namespace KXImageIO {

// CIE L*a*b* to sRGB.
class LabToRGBConverter : public BitmapConverter {
public:
    // The white point is a chromaticity. In a layer of bytes L runs from 0 to 255 and a and b are stored with
    // 128 added; in a layer of floats L runs from 0 to 256, a and b from -128 to 128.
    LabToRGBConverter(float whiteX, float whiteY, BitmapType layerType);

    void convert(float *pixels, size_t count) const override;

private:
    const bool m_floats;
    std::array<std::array<float, 3>, 3> m_toLinearRGB; // from X, Y and Z as parts of the white's
};

} // namespace KXImageIO
