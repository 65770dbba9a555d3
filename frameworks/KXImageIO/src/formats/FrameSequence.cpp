#include "FrameSequence.h"

namespace KXImageIO {

double FrameSequence::getDelay(size_t frame) const
{
    return frame < delays.size() && delays[frame] >= 0 ? delays[frame] : defaultDelay;
}

double FrameSequence::getDuration() const
{
    double duration = 0;
    for (size_t i = 0; i < frames.size(); ++i)
        duration += getDelay(i);
    return duration;
}

void FrameSequence::setDelay(int frame, double seconds)
{
    if (frame < 0) {
        defaultDelay = seconds;
        return;
    }
    if (delays.size() <= size_t(frame))
        delays.resize(size_t(frame) + 1, -1);
    delays[size_t(frame)] = seconds;
}

} // namespace KXImageIO
