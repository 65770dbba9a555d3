/*
 * Turns L*a*b* triples into gamma coded sRGB, in place. The constructor folds white adaptation and
 * the step from XYZ to RGB into one matrix, so that convert only has to undo the L*a*b* curve,
 * multiply and code each pixel. Nothing is changed in the object after that.
 */
#include "LabToRGBConverter.h"

#include <algorithm>
#include <cmath>

namespace KXImageIO {

namespace {

using Vector = std::array<double, 3>;
using Matrix = std::array<Vector, 3>;

constexpr Vector d65{0.95047, 1, 1.08883};
constexpr Matrix linearRGBFromXYZ{{
    {3.2404542, -1.5371385, -0.4985314},
    {-0.9692660, 1.8760108, 0.0415560},
    {0.0556434, -0.2040259, 1.0572252},
}};
// The eye's response by Bradford, in which one white is adapted to another.
constexpr Matrix conesFromXYZ{{
    {0.8951, 0.2664, -0.1614},
    {-0.7502, 1.7135, 0.0367},
    {0.0389, -0.0685, 1.0296},
}};
constexpr Matrix xyzFromCones{{
    {0.9869929, -0.1470543, 0.1599627},
    {0.4323053, 0.5183603, 0.0492912},
    {-0.0085287, 0.0400428, 0.9684867},
}};

Vector operator*(const Matrix &m, const Vector &v)
{
    const auto row = [&](int i) { return m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2]; };
    return {row(0), row(1), row(2)};
}

// From XYZ in light of the given white to linear RGB.
Vector adapted(const Vector &xyz, const Vector &white)
{
    // Each cone response is scaled by the ratio of the two whites, so the given white itself lands
    // on d65 and comes out as RGB of about 1, 1, 1.
    Vector cones = conesFromXYZ * xyz;
    const Vector from = conesFromXYZ * white;
    const Vector to = conesFromXYZ * d65;
    for (int i = 0; i < 3; ++i)
        cones[i] *= to[i] / from[i];
    return linearRGBFromXYZ * (xyzFromCones * cones);
}

// Undoes the cube root by which L*a*b* follows the eye.
float lightness(float f)
{
    constexpr float linearBelow = 6.0f / 29;
    // Both branches meet at 6/29, where each gives about 0.00886. L of 0 arrives as 4/29 and gives
    // exactly 0 on the straight one.
    return f > linearBelow ? f * f * f : (f - 4.0f / 29) * 3 * linearBelow * linearBelow;
}

float sRGBCoded(float linear)
{
    // Colours that sRGB can't show are cut off here, channel by channel.
    linear = std::clamp(linear, 0.0f, 1.0f);
    return linear <= 0.0031308f ? linear * 12.92f : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

} // namespace

// Relies on the order of BitmapType: all types after UInt16 are held as floats by a layer.
LabToRGBConverter::LabToRGBConverter(float whiteX, float whiteY, BitmapType layerType)
    : m_floats(layerType > BitmapType::UInt16)
{
    // The white as XYZ with Y at 1, so whiteY must not be 0. For 0.3127 and 0.3290 this gives
    // about 0.950, 1 and 1.089.
    const Vector white{whiteX / whiteY, 1, (1 - whiteX - whiteY) / whiteY};
    for (int i = 0; i < 3; ++i) {
        // The whole path is linear, so sending one axis of the white through it yields one column.
        // With the white's amounts built in, convert can pass its relative X, Y and Z as they are.
        Vector part{};
        part[i] = white[i];
        const Vector rgb = adapted(part, white);
        for (int k = 0; k < 3; ++k)
            m_toLinearRGB[k][i] = float(rgb[k]);
    }
}

void LabToRGBConverter::convert(float *pixels, size_t count) const
{
    // Integer samples are expected from 0 to 1: an a stored as 128 comes as 128/255 and gives 255
    // * 128/255 - 128 = 0.
    const float scaleL = m_floats ? 100.0f / 256 : 100;
    const float scaleAB = m_floats ? 1 : 255;
    const float offsetAB = m_floats ? 0 : -128;
    for (float *pixel = pixels; pixel != pixels + count * 3; pixel += 3) {
        const float y = (pixel[0] * scaleL + 16) / 116;
        const float x = y + (pixel[1] * scaleAB + offsetAB) / 500;
        const float z = y - (pixel[2] * scaleAB + offsetAB) / 200;
        const float xyz[] = {lightness(x), lightness(y), lightness(z)};
        for (int k = 0; k < 3; ++k) {
            const auto &row = m_toLinearRGB[k];
            pixel[k] = sRGBCoded(row[0] * xyz[0] + row[1] * xyz[1] + row[2] * xyz[2]);
        }
    }
}

} // namespace KXImageIO
