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

std::unique_ptr<SystemImageSource> SystemImageSource::open(
    const std::filesystem::path &path, IOStream &stream)
{
    return opener() ? opener()(path, stream) : nullptr;
}

} // namespace KXImageIO
