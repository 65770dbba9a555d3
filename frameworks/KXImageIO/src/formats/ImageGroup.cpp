#include "ImageGroup.h"

#include "ImageContainer.h"

#include <unordered_map>

namespace KXImageIO {

namespace {

struct Registry {
    std::mutex mutex;
    std::unordered_map<std::string, std::weak_ptr<ImageGroup>> groups;
};

// It is never destroyed: the last image may go after the end of main.
Registry &registry()
{
    static Registry &instance = *new Registry;
    return instance;
}

} // namespace

ImageGroup::~ImageGroup()
{
    std::lock_guard lock(registry().mutex);
    // Someone may have opened the path again since the last reference went.
    auto entry = registry().groups.find(m_path);
    if (entry != registry().groups.end() && entry->second.expired())
        registry().groups.erase(entry);
}

std::shared_ptr<ImageGroup> ImageGroup::forPath(const std::filesystem::path &path)
{
    auto created = std::make_shared<ImageGroup>();
    if (path.empty())
        return created;
    std::lock_guard lock(registry().mutex);
    std::weak_ptr<ImageGroup> &entry = registry().groups[path.native()];
    if (auto existing = entry.lock())
        return existing;
    created->m_path = path.native();
    entry = created;
    return created;
}

void ImageGroup::setLatest(const std::shared_ptr<const ImageContainer> &image)
{
    std::lock_guard lock(m_mutex);
    m_latest = image;
}

std::shared_ptr<const ImageContainer> ImageGroup::latest() const
{
    std::lock_guard lock(m_mutex);
    return m_latest.lock();
}

KXSize ImageGroup::getSize(bool oriented) const
{
    const auto image = latest();
    if (!image)
        return {};
    const KXSize size = image->size();
    return oriented && image->calcOrientation() >= 5 ? size.transposed() : size;
}

} // namespace KXImageIO
