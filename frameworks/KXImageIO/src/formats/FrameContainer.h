#pragma once

#include "Metadata.h"

#include <memory>
#include <string>

namespace KXImageIO {

class ImageContainer;

// How a picture is turned for display, as EXIF numbers it: 1 to 8, or 0 where nothing tells.
using Orientation = int;

// What an image and each of its frames have: metadata, and what follows from them.
class FrameContainer : public std::enable_shared_from_this<FrameContainer> {
public:
    enum ColorSpaceType { UnknownColorSpace = 0, SRGB = 2, AdobeRGB = 3 };

    FrameContainer() = default;
    FrameContainer(const FrameContainer &) = delete;
    FrameContainer &operator=(const FrameContainer &) = delete;
    virtual ~FrameContainer() = default;

    Metadata &metadata() { return m_metadata; }
    const Metadata &metadata() const { return m_metadata; }

    // The image; none for a frame that has outlived it.
    virtual std::shared_ptr<const ImageContainer> getImageContainer() const = 0;

    // A frame that has no orientation of its own takes its image's; 1 when nothing tells.
    Orientation calcOrientation() const;
    ColorSpaceType getColorSpaceType() const;
    // The type identifier of the file ("public.jpeg").
    std::string getImageUTI() const;

    static Orientation orientationForMetadata(const Metadata &metadata);
    // The orientation after a picture that has this one is turned or mirrored on the screen.
    static Orientation getFlipVertical(Orientation orientation);
    static Orientation getFlipHorizontal(Orientation orientation);
    static Orientation getRotateRight(Orientation orientation);
    static Orientation getRotateLeft(Orientation orientation);

private:
    Metadata m_metadata;
};

} // namespace KXImageIO
