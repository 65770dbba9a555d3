#pragma once

#include "ImageSource.h"

namespace KXImageIO {

struct Probe;

// OpenEXR, whose linear light is brought into the range of a screen.
class EXRImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;
};

} // namespace KXImageIO
