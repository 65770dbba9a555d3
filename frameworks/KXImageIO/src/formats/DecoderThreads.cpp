#include "DecoderThreads.h"

#include <algorithm>
#include <atomic>
#include <thread>

namespace KXImageIO {

static std::atomic<int> decoders = 0;

DecoderThreads::DecoderThreads()
{
    const int processors = int(std::thread::hardware_concurrency());
    m_count = std::max(1, processors / ++decoders);
}

DecoderThreads::~DecoderThreads()
{
    --decoders;
}

} // namespace KXImageIO
