#pragma once

#include <memory>

namespace KXImageIO {

template <auto destroy> struct HandleDeleter {
    void operator()(auto *handle) const { destroy(handle); }
};

// Owns an object of a C library, which the given function frees.
template <typename T, auto destroy> using Handle = std::unique_ptr<T, HandleDeleter<destroy>>;

} // namespace KXImageIO
