#pragma once

#include "Metadata.h"

#include <memory>
#include <vector>

namespace KXImageIO {

struct ModelTag {
    Metadata::Model model;
    std::shared_ptr<Tag> tag;
};

// Tags as bytes, one after the other, in the order of this machine.
void encode(std::vector<uint8_t> &bytes, Metadata::Model model, const Tag &tag);
std::vector<ModelTag> decode(Metadata::Bytes bytes);
// Both throw std::runtime_error when the bytes aren't whole tags.
void check(Metadata::Bytes bytes);

} // namespace KXImageIO
