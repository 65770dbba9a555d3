#pragma once

#include "ExifKey.h"
#include "FrameContainer.h"

#include <memory>

namespace KXImageIO {

// Finds a tag wherever it is known: in the attached store, then in what all images of the path share, in the
// frame and in the image.
class MetadataGroup {
public:
    explicit MetadataGroup(
        std::shared_ptr<const FrameContainer> container, std::shared_ptr<const Metadata> attached = {});

    Metadata::TagPtr getTag(const ExifKey &key) const;
    Metadata::TagPtr getTag(Metadata::Model model, uint16_t number, uint16_t parent = 0) const;

private:
    std::vector<std::shared_ptr<const Metadata>> m_stores;
};

} // namespace KXImageIO
