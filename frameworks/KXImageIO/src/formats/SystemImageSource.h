#pragma once

#include "KXRect.h"
#include "LayerFormat.h"

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace KXImageIO {

class IOStream;

// Formats for which the library has no reader of its own. The program's platform layer opens them.
class SystemImageSource {
public:
    struct Picture {
        KXSize fullSize;
        KXSize size; // of the pixels
        LayerFormat format; // bytes, 16-bit samples or floats; alpha is straight
        std::vector<uint8_t> pixels; // rows without padding
    };
    // Blocks as they stand in the file.
    struct Blocks {
        std::vector<uint8_t> exif;
        std::vector<uint8_t> iptc;
        std::vector<uint8_t> xmp;
    };

    virtual ~SystemImageSource() = default;

    virtual std::string type() const = 0; // "com.compuserve.gif"
    virtual int count() const = 0;
    // The picture at its own size, or about as large as wanted when that is cheaper.
    virtual Picture picture(int index, std::optional<KXSize> wanted) = 0;
    // Seconds; none for pictures that don't move.
    virtual std::optional<double> delay(int) const { return {}; }
    virtual Blocks blocks(int) const { return {}; }

    // Answers none for content that it doesn't know.
    using Opener = std::function<std::unique_ptr<SystemImageSource>(const std::filesystem::path &, IOStream &)>;
    static void setOpener(Opener opener);
    static std::unique_ptr<SystemImageSource> open(const std::filesystem::path &path, IOStream &stream);
};

} // namespace KXImageIO
