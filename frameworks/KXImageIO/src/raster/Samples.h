#pragma once

#include "LayerFormat.h"

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <limits>
#include <type_traits>

namespace KXImageIO {

// The sample that stands for 1: white, full ink, opaque.
template <typename T>
inline constexpr T fullSample = std::floating_point<T> ? T(1) : std::numeric_limits<T>::max();

// One sample in another type. Integers stand for 0 to 1 over their whole range.
template <typename To, typename From> inline To convertedSample(From value)
{
    if constexpr (std::same_as<To, From>) {
        return value;
    } else if constexpr (std::floating_point<To> && std::floating_point<From>) {
        return To(value);
    } else if constexpr (std::floating_point<To>) {
        return To(value * (1.0f / float(std::numeric_limits<From>::max())));
    } else if constexpr (std::floating_point<From>) {
        constexpr From most = std::numeric_limits<To>::max();
        // The comparisons send "not a number" to 0.
        const From scaled = value * most + From(0.5);
        return To(scaled > 0 ? (scaled < most ? scaled : most) : 0);
    } else if constexpr (sizeof(To) > sizeof(From)) {
        return To(value * (std::numeric_limits<To>::max() / std::numeric_limits<From>::max()));
    } else {
        using Wide = std::conditional_t<sizeof(From) == 4, uint64_t, uint32_t>;
        constexpr Wide most = std::numeric_limits<From>::max();
        return To((Wide(value) * std::numeric_limits<To>::max() + most / 2) / most);
    }
}

// Calls the function with a sample of the type in which a layer holds such a format.
template <typename Function> decltype(auto) withStoredSample(BitmapType type, Function function)
{
    switch (type) {
    case BitmapType::Bit1:
    case BitmapType::Bit2:
    case BitmapType::Bit4:
    case BitmapType::UInt8:
        return function(uint8_t());
    case BitmapType::UInt16:
        return function(uint16_t());
    default:
        return function(float());
    }
}

// Calls the function with the number of planes, as a constant for the common ones: their loops become quick.
template <typename Function> void withPlanes(int planes, Function function)
{
    switch (planes) {
    case 1:
        return function(std::integral_constant<int, 1>());
    case 3:
        return function(std::integral_constant<int, 3>());
    case 4:
        return function(std::integral_constant<int, 4>());
    default:
        return function(planes);
    }
}

// Rows may be apart by any number of bytes. T may be constant.
template <typename T> T *rowAt(T *samples, int row, size_t rowBytes)
{
    using Byte = std::conditional_t<std::is_const_v<T>, const std::byte, std::byte>;
    return reinterpret_cast<T *>(reinterpret_cast<Byte *>(samples) + row * rowBytes);
}

// These change whole pixels, whose planes stand side by side.

template <typename T> void invertColors(T *pixels, size_t count, int planes, int colors)
{
    for (T *pixel = pixels; pixel != pixels + count * size_t(planes); pixel += planes) {
        for (int i = 0; i < colors; ++i)
            pixel[i] = T(fullSample<T> - pixel[i]);
    }
}

// Divides the colours by the alpha in the last plane, by which a file or codec has multiplied them.
template <typename T> void makeAlphaStraight(T *pixels, size_t count, int planes)
{
    for (T *pixel = pixels; pixel != pixels + count * size_t(planes); pixel += planes) {
        const T alpha = pixel[planes - 1];
        if (!(alpha > 0) || alpha >= fullSample<T>)
            continue;
        const float factor = float(fullSample<T>) / float(alpha);
        for (int i = 0; i < planes - 1; ++i) {
            const float color = float(pixel[i]) * factor;
            pixel[i] = std::floating_point<T> ? T(color) : T(std::min(color + 0.5f, float(fullSample<T>)));
        }
    }
}

inline size_t storedPixelBytes(const LayerFormat &format)
{
    return format.planes * withStoredSample(format.type, [](auto sample) { return sizeof(sample); });
}

} // namespace KXImageIO
