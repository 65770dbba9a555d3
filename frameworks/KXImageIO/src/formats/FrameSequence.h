#pragma once

#include <memory>
#include <vector>

namespace KXImageIO {

class Frame;

// The frames of an image in their order, and how long each is shown.
struct FrameSequence {
    std::vector<std::shared_ptr<Frame>> frames;
    bool animates = false;
    double defaultDelay = 0; // seconds
    std::vector<double> delays; // below 0 for a frame that takes the default

    double getDelay(size_t frame) const;
    double getDuration() const;
    // Frame -1 is the default.
    void setDelay(int frame, double seconds);
};

} // namespace KXImageIO
