#pragma once

#include "RenderImage.h"

#include <memory>
#include <optional>

namespace KXImageIO {
class Image;
}

// What a loaded image can draw: the frames of a picture, the pages of a document, the poster of a movie. It
// lives as long as somebody holds it, and may still be loading: then more of it can be drawn from moment to
// moment.
class Picture {
public:
    virtual ~Picture() = default;

    virtual int numberOfFrames() const = 0;
    virtual QSize frameSize(int frame) const = 0; // image pixels, as stored
    virtual int frameOrientation(int frame) const = 0; // as the file says, 1 to 8
    virtual bool isComplete() const = 0;
    // The frame's pixels for drawing it at the size wanted: the smallest that suffice.
    virtual std::shared_ptr<const PixelSource> pixels(int frame, QSize wanted) const = 0;

    virtual bool animates() const { return false; }
    virtual double delay(int) const { return 0; } // seconds
    virtual std::shared_ptr<KXImageIO::Image> kxImage() const { return nullptr; }
};
