#pragma once

#include "RenderImage.h"

#include <stop_token>

// Pixels that are drawn when somebody wants them, which may take a while.
class PixelsToDraw : public PixelSource {
public:
    // Returns when they are there or it is stopped, and throws when they can't be drawn. To be called before
    // any pixels are copied.
    virtual void prepare(const std::stop_token &stop) const = 0;
    // The same for any pixels. Most are there already.
    static void prepare(const PixelSource &pixels, const std::stop_token &stop)
    {
        if (const auto *undrawn = dynamic_cast<const PixelsToDraw *>(&pixels))
            undrawn->prepare(stop);
    }
};
