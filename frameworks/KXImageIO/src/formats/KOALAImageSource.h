#pragma once

#include "ImageSource.h"

namespace KXImageIO {

struct Probe;

// Multicolour pictures of the Commodore 64, as Koala saves them.
class KOALAImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;
};

} // namespace KXImageIO
