#pragma once

#include "KXRect.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace KXImageIO {

// The picture of an animation as its frames have left it, one after the other. Each draws a region of it.
// Pixels are bytes, the last plane straight alpha.
class AnimationCanvas {
public:
    // What becomes of a frame's region after it was shown.
    enum class Dispose { Keep, Clear, Restore };

    // Takes no memory before the first frame begins.
    AnimationCanvas(KXSize size, int planes);

    // All that may look different once a frame of this region takes the place of the present one.
    KXRect changedBy(const KXRect &region) const;
    // The region lies within the picture.
    void beginFrame(const KXRect &region, Dispose dispose);
    // The whole region, over what is there or in its place.
    void draw(const uint8_t *pixels, bool blends);

    uint8_t *pixelAt(int x, int y) { return m_pixels.data() + offsetOf(x, y); }
    const uint8_t *pixelAt(int x, int y) const { return m_pixels.data() + offsetOf(x, y); }
    size_t rowBytes() const { return size_t(m_size.width) * size_t(m_planes); }

private:
    size_t offsetOf(int x, int y) const { return size_t(y) * rowBytes() + size_t(x) * size_t(m_planes); }
    void disposeOfFrame();

    const KXSize m_size;
    const int m_planes;
    std::vector<uint8_t> m_pixels;
    KXRect m_region; // of the present frame
    Dispose m_dispose = Dispose::Keep;
    std::vector<uint8_t> m_before; // what the region showed, for a frame that leaves no trace
};

} // namespace KXImageIO
