#pragma once

#include "AnimationCanvas.h"
#include "DecoderMemory.h"
#include "IOStream.h"

#include <optional>
#include <vector>

namespace KXImageIO {

// The frames of an animated PNG, which the codec doesn't know: each is a picture of its own, without the
// chunks that all have in common, to be put on the canvas that the frames before it have left.
class PNGAnimation {
public:
    struct Frame {
        KXRect region;
        double delay = 0; // seconds
        AnimationCanvas::Dispose dispose = AnimationCanvas::Dispose::Keep;
        bool blends = false; // over what is there; else in its place
        std::vector<uint8_t> data;
    };

    // Finds no frame in a file that doesn't move.
    explicit PNGAnimation(IOStream &stream);

    const std::vector<Frame> &frames() const { return m_frames; }
    KXSize size() const { return m_size; }
    // The frame as a PNG file.
    std::vector<uint8_t> file(const Frame &frame) const;

private:
    void readChunks(IOStream &stream);
    void readFrameControl(IOStream &stream);

    std::optional<DecoderMemory> m_memory; // of an animation, for its data
    KXSize m_size;
    std::vector<uint8_t> m_header; // bit depth, colour type and what follows them
    std::vector<uint8_t> m_commonChunks;
    std::vector<Frame> m_frames;
};

} // namespace KXImageIO
