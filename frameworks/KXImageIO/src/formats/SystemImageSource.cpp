#include "SystemImageSource.h"

#include "IOStream.h"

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

void SystemImageSource::holdMemory(const IOStream &stream, uint64_t pictureBytes, const std::stop_token &stop)
{
    stream.checkMemory(pictureBytes);
    m_memory.reset();
    m_memory.emplace(pictureBytes, stop);
}

} // namespace KXImageIO
