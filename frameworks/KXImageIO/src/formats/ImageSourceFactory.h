#pragma once

#include "IOStream.h"

#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <string_view>

namespace KXImageIO {

class ImageSource;

// A file that is no picture. what() is the type identifier of what it is.
class Unsupported_file_error : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// What a format's test may look at.
struct Probe {
    std::span<const uint8_t> header; // the first 4096 bytes, or all there are
    IOStream &stream; // at its start

    std::string_view text() const { return {reinterpret_cast<const char *>(header.data()), header.size()}; }
    bool startsWith(std::string_view bytes, size_t offset = 0) const
    {
        return offset <= header.size() && text().substr(offset).starts_with(bytes);
    }
};

// Chooses the reader by content, never by name. Every reader has a static
//     bool checkImageFormat(const Probe &)
// and a row in the table of formats, whose order decides.
class ImageSourceFactory {
public:
    // Throws Unsupported_file_error, or std::runtime_error for content that nothing reads.
    static std::unique_ptr<ImageSource> imageSourceForStream(IOStream &stream);
};

} // namespace KXImageIO
