#include "FrameContainer.h"

#include "ImageContainer.h"
#include "TagText.h"

#include <array>

namespace KXImageIO {

namespace {

// Directories of maker notes.
enum Maker { Canon = 5, Nikon1 = 51, Nikon3 = 53, Panasonic = 55, Pentax = 56, Sigma = 58 };

using Turns = std::array<Orientation, 9>;

Orientation turned(const Turns &turns, Orientation orientation)
{
    return orientation >= 0 && orientation < int(turns.size()) ? turns[size_t(orientation)] : 1;
}

bool isOrientation(int64_t value)
{
    return value >= 1 && value <= 8;
}

// The camera's own record of how it was held.
Orientation orientationForMakernote(const Metadata &metadata)
{
    switch (metadata.makernoteDirectory()) {
    case Canon:
        if (auto tag = metadata.getTag(Metadata::Makernote, 27, 4)) {
            constexpr std::array turns{0, 6, 3, 1};
            int64_t value = tag->integer();
            return value >= 0 && value < int64_t(turns.size()) ? turns[size_t(value)] : 0;
        }
        return 0;
    case Panasonic:
        if (auto tag = metadata.getTag(Metadata::Makernote, 48)) {
            int64_t value = tag->integer();
            return value == 1 || value == 3 || value == 6 || value == 8 ? Orientation(value) : 0;
        }
        return 0;
    default:
        return 0;
    }
}

FrameContainer::ColorSpaceType colorSpaceForNumber(int64_t value)
{
    return value == 1 ? FrameContainer::SRGB
        : value == 2  ? FrameContainer::AdobeRGB
                      : FrameContainer::UnknownColorSpace;
}

FrameContainer::ColorSpaceType colorSpaceForText(const std::string &original)
{
    const std::string text = inSmallLetters(original);
    return text.find("adobe") != text.npos ? FrameContainer::AdobeRGB
        : text.find("srgb") != text.npos   ? FrameContainer::SRGB
                                           : FrameContainer::UnknownColorSpace;
}

// Where each maker notes the colour space that was set on the camera.
struct ColorSpaceTag {
    int firstDirectory;
    int lastDirectory;
    uint16_t number;
    FrameContainer::ColorSpaceType (*read)(const Tag &);
};
constexpr ColorSpaceTag colorSpaceTags[] = {
    {Nikon1, Nikon3, 30, [](const Tag &tag) { return colorSpaceForNumber(tag.integer()); }},
    {Nikon1, Nikon3, 141, [](const Tag &tag) { return colorSpaceForText(tag.text()); }},
    {Sigma, Sigma, 11, [](const Tag &tag) { return colorSpaceForText(tag.text()); }},
    {Pentax, Pentax, 55, [](const Tag &tag) { return colorSpaceForNumber(tag.integer() + 1); }},
    {Canon, Canon, 180, [](const Tag &tag) { return colorSpaceForNumber(tag.integer()); }},
};

} // namespace

Orientation FrameContainer::orientationForMetadata(const Metadata &metadata)
{
    auto tag = metadata.getTag(Metadata::Image, Metadata::OrientationTag);
    if (tag && isOrientation(tag->integer()))
        return Orientation(tag->integer());
    Orientation orientation = orientationForMakernote(metadata);
    return tag && orientation == 0 ? 1 : orientation;
}

Orientation FrameContainer::calcOrientation() const
{
    if (Orientation orientation = orientationForMetadata(m_metadata))
        return orientation;
    auto image = getImageContainer();
    return image && image.get() != this ? image->calcOrientation() : 1;
}

FrameContainer::ColorSpaceType FrameContainer::getColorSpaceType() const
{
    int maker = m_metadata.makernoteDirectory();
    for (const ColorSpaceTag &row : colorSpaceTags) {
        if (maker < row.firstDirectory || maker > row.lastDirectory)
            continue;
        if (auto tag = m_metadata.getTag(Metadata::Makernote, row.number)) {
            if (ColorSpaceType type = row.read(*tag))
                return type;
        }
    }
    auto tag = m_metadata.getTag(Metadata::Exif, 40961);
    if (ColorSpaceType type = tag ? colorSpaceForNumber(tag->integer()) : UnknownColorSpace)
        return type;
    // The standard has no number for Adobe RGB: such a file is uncalibrated, and names the rules it follows.
    auto rules = m_metadata.getTag(Metadata::Interoperability, 1);
    return rules && rules->text().starts_with("R03") ? AdobeRGB : UnknownColorSpace;
}

std::string FrameContainer::getImageUTI() const
{
    auto image = getImageContainer();
    auto tag = image ? image->metadata().getTag(Metadata::ImageIO, Metadata::UTI) : nullptr;
    return tag ? tag->text() : std::string();
}

Orientation FrameContainer::getFlipVertical(Orientation orientation)
{
    return turned({0, 4, 3, 2, 1, 8, 7, 6, 5}, orientation);
}

Orientation FrameContainer::getFlipHorizontal(Orientation orientation)
{
    return turned({0, 2, 1, 4, 3, 6, 5, 8, 7}, orientation);
}

Orientation FrameContainer::getRotateRight(Orientation orientation)
{
    return turned({0, 6, 7, 8, 5, 2, 3, 4, 1}, orientation);
}

Orientation FrameContainer::getRotateLeft(Orientation orientation)
{
    return turned({0, 8, 5, 6, 7, 4, 1, 2, 3}, orientation);
}

} // namespace KXImageIO
