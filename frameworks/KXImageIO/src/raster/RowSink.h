#pragma once

#include <cstddef>

namespace KXImageIO {

// A step on the way of rows into layers. The rows of a picture arrive from the top down, in the samples that
// the layer holds.
class RowSink {
public:
    virtual ~RowSink() = default;
    virtual void write(const std::byte *rows, size_t rowBytes, int count) = 0;
};

} // namespace KXImageIO
