#pragma once

#include "RenderImage.h"

#include <stop_token>

// Pixels that are drawn when somebody wants them, which may take a while.
class PixelsToDraw : public PixelSource {
public:
    // Returns when they are there or it is stopped, and throws when they can't be drawn. To be called before
    // any pixels are copied.
    virtual void prepare(const std::stop_token &stop) const = 0;
};
