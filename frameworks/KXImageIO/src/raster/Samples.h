#pragma once

#include "LayerFormat.h"

#include <concepts>
#include <cstddef>
#include <limits>
#include <type_traits>

namespace KXImageIO {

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

inline size_t storedPixelBytes(const LayerFormat &format)
{
    return format.planes * withStoredSample(format.type, [](auto sample) { return sizeof(sample); });
}

} // namespace KXImageIO
