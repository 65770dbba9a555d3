#pragma once

#include <memory>
#include <vector>

namespace KXImageIO {

class Frame;

// The frames of an image in their order, and how long each is shown.
struct FrameSequence {
    std::vector<std::shared_ptr<Frame>> frames;
    bool animates = false;
    std::vector<double> delays; // seconds; those of the last frames may be missing

    double getDelay(size_t frame) const { return frame < delays.size() ? delays[frame] : 0; }
    double getDuration() const;
    void setDelay(size_t frame, double seconds);
};

} // namespace KXImageIO
