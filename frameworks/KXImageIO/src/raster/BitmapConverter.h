#pragma once

#include <cstddef>

namespace KXImageIO {

// Turns the samples of a layer into RGB whenever they are copied out of it.
class BitmapConverter {
public:
    virtual ~BitmapConverter() = default;

    // Three samples a pixel, in place. Bytes and 16-bit samples arrive as 0 to 1, floats as they are stored.
    virtual void convert(float *pixels, size_t count) const = 0;
};

} // namespace KXImageIO
