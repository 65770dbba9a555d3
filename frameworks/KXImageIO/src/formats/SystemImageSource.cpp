#include "SystemImageSource.h"

namespace KXImageIO {

static SystemImageSource::Opener &opener()
{
    static SystemImageSource::Opener opener;
    return opener;
}

void SystemImageSource::setOpener(Opener newOpener)
{
    opener() = std::move(newOpener);
}

std::unique_ptr<SystemImageSource> SystemImageSource::open(IOStream &stream)
{
    return opener() ? opener()(stream) : nullptr;
}

void SystemImageSource::holdMemory(uint64_t bytes, const std::stop_token &stop)
{
    m_memory.reset();
    m_memory.emplace(bytes, stop);
}

} // namespace KXImageIO
