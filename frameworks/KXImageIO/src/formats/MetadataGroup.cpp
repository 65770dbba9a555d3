#include "MetadataGroup.h"

#include "ImageContainer.h"
#include "ImageGroup.h"

namespace KXImageIO {

MetadataGroup::MetadataGroup(
    std::shared_ptr<const FrameContainer> container, std::shared_ptr<const Metadata> attached)
{
    auto add = [this](const auto &owner) {
        if (owner)
            m_stores.emplace_back(owner, &owner->metadata());
    };
    if (attached)
        m_stores.push_back(std::move(attached));
    auto image = container->getImageContainer();
    if (const auto group = image ? image->getImageGroup() : nullptr)
        add(group->latest());
    add(container);
    if (image != container)
        add(image);
}

Metadata::TagPtr MetadataGroup::getTag(const ExifKey &key) const
{
    return key.isValid() ? getTag(key.model(), key.number(), key.parent()) : nullptr;
}

Metadata::TagPtr MetadataGroup::getTag(Metadata::Model model, uint16_t number, uint16_t parent) const
{
    for (const auto &store : m_stores) {
        if (auto tag = store->getTag(model, number, parent))
            return tag;
    }
    return {};
}

} // namespace KXImageIO
