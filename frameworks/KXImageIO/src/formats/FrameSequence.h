#pragma once

#include <memory>
#include <vector>

namespace KXImageIO {

class Frame;

// The frames of an image in their order, and how long each is shown.
struct FrameSequence {
    std::vector<std::shared_ptr<Frame>> frames;
    size_t expected = 0; // of them, where the file tells
    bool animates = false;
    std::vector<double> delays; // seconds; those of the last frames may be missing

    // Others are on their way, or can't be shown.
    bool lacksFrames() const { return frames.size() < expected; }
    double getDelay(size_t frame) const { return frame < delays.size() ? delays[frame] : 0; }
    double getDuration() const;
    void setDelay(size_t frame, double seconds);
};

} // namespace KXImageIO
