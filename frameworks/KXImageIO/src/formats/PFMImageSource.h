#pragma once

#include "BitmapImageSource.h"

namespace KXImageIO {

struct Probe;

// Portable float maps, grey or RGB.
class PFMImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    int m_width = 0;
    int m_height = 0;
    int m_planes = 1;
    bool m_bigEndian = false;
};

} // namespace KXImageIO
