#include "pageOrientations.h"

#include <string>

namespace KXImageIO {

std::vector<int> pageOrientations(const Metadata &metadata)
{
    std::vector<int> orientations;
    if (const auto tag = metadata.getTag(Metadata::ImageIO, Metadata::PageOrientations)) {
        for (const char digit : tag->text())
            orientations.push_back(digit - '0');
    }
    return orientations;
}

void addPageOrientations(Metadata &metadata, const std::vector<int> &orientations)
{
    std::string digits;
    for (const int orientation : orientations)
        digits += char('0' + orientation);
    metadata.addTag(Metadata::ImageIO, Tag::buildTagString(Metadata::PageOrientations, digits));
}

} // namespace KXImageIO
