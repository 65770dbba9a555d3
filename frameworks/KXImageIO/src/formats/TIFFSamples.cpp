/*
 * Expands the samples libtiff delivers into the layer's bytes, 16-bit numbers or floats, and moves
 * L*a*b* pixels into the ranges its converter takes. expandBuffer copies plain matches and sends
 * the rest to a visitor chosen by width, which hands each value with its index to a lambda that
 * converts and stores it. Signed integers travel as bare bit patterns until expandIntegers shifts
 * them. convertLab works on pixels that are already expanded.
 */
#include "TIFFSamples.h"

#include "Samples.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <type_traits>

#include <half.h>

namespace KXImageIO {

namespace {

template <typename T> constexpr bool isReal = std::is_floating_point_v<T>;
template <typename T> constexpr int bitsOf = int(8 * sizeof(T));

// Samples of whole bytes, which libtiff has put into the order of this machine.
template <typename Stored, typename Visit> void visitWhole(const uint8_t *samples, size_t count, Visit visit)
{
    for (size_t i = 0; i < count; ++i) {
        Stored value;
        std::memcpy(&value, samples + i * sizeof value, sizeof value);
        visit(i, value);
    }
}

// Samples of any other width follow each other without gaps, the highest bit first.
template <typename Visit> void visitPacked(const uint8_t *samples, size_t count, int bits, Visit visit)
{
    // A shift by 64 would be undefined, so that width must go to visitWhole.
    const uint64_t mask = (uint64_t(1) << bits) - 1;
    uint64_t buffer = 0;
    int held = 0;
    for (size_t i = 0; i < count; ++i) {
        // With 12 bits and the bytes AB CD EF, two bytes are taken and give ABC; the 4 bits left
        // and one more byte give DEF. Bits already used stay above and the mask drops them.
        for (; held < bits; held += 8)
            buffer = buffer << 8 | *samples++;
        held -= bits;
        visit(i, buffer >> held & mask);
    }
}

using Triple = std::array<uint8_t, 3>;

uint32_t integerOf(const Triple &bytes)
{
    // libtiff has swapped the three bytes to machine order, and the shifts below fit little-endian
    // only.
    static_assert(std::endian::native == std::endian::little);
    return uint32_t(bytes[0]) | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16;
}

template <typename Visit> void visitIntegers(const uint8_t *samples, size_t count, int bits, Visit visit)
{
    switch (bits) {
    case 8:
        return visitWhole<uint8_t>(samples, count, visit);
    case 16:
        return visitWhole<uint16_t>(samples, count, visit);
    case 24:
        return visitWhole<Triple>(
            samples, count, [&](size_t i, const Triple &bytes) { visit(i, integerOf(bytes)); });
    case 32:
        return visitWhole<uint32_t>(samples, count, visit);
    case 64:
        return visitWhole<uint64_t>(samples, count, visit);
    default:
        return visitPacked(samples, count, bits, visit);
    }
}

// A sign, 7 bits of exponent and 16 of fraction.
float floatOf(const Triple &bytes)
{
    const uint32_t value = integerOf(bytes);
    const int exponent = int(value >> 16 & 0x7f);
    const float fraction = float(value & 0xffff) / 65536;
    // The exponent is biased by 63: C08000 has sign 1, exponent 64 and fraction 0.5, which makes
    // -3. The highest exponent gives infinity whatever the fraction; zero means no implied 1.
    const float size = exponent == 0x7f ? std::numeric_limits<float>::infinity()
        : exponent == 0                 ? std::ldexp(fraction, -62)
                                        : std::ldexp(1 + fraction, exponent - 63);
    return value >> 23 ? -size : size;
}

void expandFloats(const uint8_t *samples, size_t count, int bits, float *destination, size_t step)
{
    switch (bits) {
    case 16:
        return visitWhole<uint16_t>(samples, count,
            [&](size_t i, uint16_t value) { destination[i * step] = imath_half_to_float(value); });
    case 24:
        return visitWhole<Triple>(
            samples, count, [&](size_t i, const Triple &value) { destination[i * step] = floatOf(value); });
    case 32:
        return visitWhole<float>(
            samples, count, [&](size_t i, float value) { destination[i * step] = value; });
    // Any other width is taken for 64 bits, so callers must keep to the four that readSampleType
    // accepts.
    default:
        return visitWhole<double>(
            samples, count, [&](size_t i, double value) { destination[i * step] = float(value); });
    }
}

// The lowest signed number becomes 0.
uint64_t signBit(const TIFFSampleType &type)
{
    // For 8 bits, -128, 0 and 127 become 0, 128 and 255 when this bit is flipped.
    return type.isSigned ? uint64_t(1) << (type.bits - 1) : 0;
}

template <typename T>
void expandIntegers(
    const uint8_t *samples, size_t count, const TIFFSampleType &type, T *destination, size_t step)
{
    const uint64_t sign = signBit(type);
    if (type.isIndex || (!isReal<T> && type.bits == bitsOf<T>)) {
        visitIntegers(samples, count, type.bits,
            [=](size_t i, uint64_t value) { destination[i * step] = T(value ^ sign); });
        return;
    }
    // From 4 bits to bytes the factor is 255 / 15 = 17, so 7 becomes 119. Shifting all ones to the
    // right also works for 64 bits.
    const double scale = double(fullSample<T>) / double(~uint64_t(0) >> (64 - type.bits));
    // The cast cuts fractions off, so integers need the half to round.
    const double rounding = isReal<T> ? 0 : 0.5;
    visitIntegers(samples, count, type.bits, [=](size_t i, uint64_t value) {
        destination[i * step] = T(double(value ^ sign) * scale + rounding);
    });
}

} // namespace

template <typename T>
void expandBuffer(
    const uint8_t *samples, size_t count, const TIFFSampleType &type, T *destination, size_t step)
{
    // A plain copy needs equal width and kind, no sign to flip and no gaps between the targets.
    if (type.bits == bitsOf<T> && type.isFloat == isReal<T> && !type.isSigned && step == 1)
        std::memcpy(destination, samples, count * sizeof(T));
    else if constexpr (isReal<T>)
        type.isFloat ? expandFloats(samples, count, type.bits, destination, step)
                     : expandIntegers(samples, count, type, destination, step);
    else
        expandIntegers(samples, count, type, destination, step);
}

void convertLab(uint8_t *pixels, size_t count, int planes, LabCoding coding)
{
    if (coding != LabCoding::Signed)
        return;
    // -128 becomes 0 and 0 becomes 128, the same as Offset. An alpha plane is left alone.
    for (uint8_t *pixel = pixels; pixel != pixels + count * size_t(planes); pixel += planes) {
        pixel[1] ^= 0x80;
        pixel[2] ^= 0x80;
    }
}

void convertLab(float *pixels, size_t count, int planes, LabCoding coding)
{
    using enum LabCoding;
    // L gets 0 to 256; a and b get -128 to 128.
    const float scaleL = coding == Real ? 2.56f : 256;
    const auto color = [=](float value) {
        if (coding == Real)
            return value;
        // Offset turns 0.5 into 0. Signed numbers were expanded as unsigned, so their negatives
        // lie in the upper half: 0.25 gives 64, while 0.75 gives 192 - 256 = -64.
        return value * 256 - (coding == Offset ? 128 : value < 0.5f ? 0 : 256);
    };
    for (float *pixel = pixels; pixel != pixels + count * size_t(planes); pixel += planes) {
        pixel[0] *= scaleL;
        pixel[1] = color(pixel[1]);
        pixel[2] = color(pixel[2]);
    }
}

// The template is defined in this file, so each layer sample needs its line here.
template void expandBuffer(const uint8_t *, size_t, const TIFFSampleType &, uint8_t *, size_t);
template void expandBuffer(const uint8_t *, size_t, const TIFFSampleType &, uint16_t *, size_t);
template void expandBuffer(const uint8_t *, size_t, const TIFFSampleType &, float *, size_t);

} // namespace KXImageIO
