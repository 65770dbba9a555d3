#include "FrameSequence.h"

#include <algorithm>

namespace KXImageIO {

double FrameSequence::getDuration() const
{
    double duration = 0;
    for (size_t i = 0; i < frames.size(); ++i)
        duration += getDelay(i);
    return duration;
}

void FrameSequence::setDelay(size_t frame, double seconds)
{
    delays.resize(std::max(delays.size(), frame + 1));
    delays[frame] = seconds;
}

} // namespace KXImageIO
