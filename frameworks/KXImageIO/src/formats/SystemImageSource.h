#pragma once

#include "DecoderMemory.h"
#include "ImageLoadFlags.h"
#include "KXRect.h"
#include "LayerFormat.h"
#include "SharedMemory.h"

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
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
        // Rows without padding, samples in this machine's order. A damaged file may give fewer rows than the
        // picture has.
        std::vector<uint8_t> pixels = {};
        std::shared_ptr<const SharedMemory> shared = {}; // has them instead
    };
    // Blocks as they stand in the file.
    struct Blocks {
        std::vector<uint8_t> exif;
        std::vector<uint8_t> iptc;
        std::vector<uint8_t> xmp;
        bool upright = false; // the decoder has turned the pixels already
        bool hasLayers = false; // beside the picture
        bool onlyPreview = false; // in place of the picture, which nobody else can put together
    };

    virtual ~SystemImageSource() = default;

    virtual std::string type() const = 0; // "public.heic"
    virtual int count() const = 0;
    virtual Blocks blocks() { return {}; }
    // The picture at its own size, or at least at the one that the load needs when that is cheaper. Pictures
    // are asked for in ascending order, each once. Throws when there is nothing to show.
    virtual Picture picture(int index, const ImageLoadFlags &flags, const std::stop_token &stop) = 0;

    // Answers none for content that it doesn't know. The stream outlives what is opened on it.
    using Opener = std::function<std::unique_ptr<SystemImageSource>(IOStream &)>;
    // Called once, before the first load.
    static void setOpener(Opener opener);
    static std::unique_ptr<SystemImageSource> open(IOStream &stream);

protected:
    // Before a picture is decoded, and after it was checked that the file can hold it: waits until there is
    // room for so many bytes beside those of other loads. It stays taken until the next call or the end.
    void holdMemory(uint64_t bytes, const std::stop_token &stop);

private:
    std::optional<DecoderMemory> m_memory;
};

} // namespace KXImageIO
