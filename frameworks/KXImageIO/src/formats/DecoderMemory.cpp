#include "DecoderMemory.h"

#include <condition_variable>
#include <mutex>

namespace KXImageIO {

static constexpr uint64_t limit = 1 << 30;
static std::mutex mutex;
static std::condition_variable_any released;
static uint64_t used = 0;

DecoderMemory::DecoderMemory(uint64_t bytes, const std::stop_token &stop)
{
    std::unique_lock lock(mutex);
    if (released.wait(lock, stop, [bytes] { return used == 0 || used + bytes <= limit; }))
        m_bytes = bytes;
    used += m_bytes;
}

DecoderMemory::~DecoderMemory()
{
    {
        std::lock_guard lock(mutex);
        used -= m_bytes;
    }
    released.notify_all();
}

} // namespace KXImageIO
