#pragma once

#include "BitmapImageSource.h"
#include "ByteCursor.h"

namespace KXImageIO {

struct Probe;

// Radiance pictures: three mantissas and a common exponent a pixel.
class HDRImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void readResolution(ByteCursor &header);
    std::span<const uint8_t> moveWindow(std::vector<uint8_t> &window, size_t left, size_t longestRow);

    int m_width = 0;
    int m_height = 0;
    int m_orientation = 1;
};

} // namespace KXImageIO
