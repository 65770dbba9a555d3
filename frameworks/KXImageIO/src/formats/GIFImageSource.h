#pragma once

#include "AnimationCanvas.h"
#include "ByteCursor.h"
#include "ImageSource.h"
#include "ImageSourceFactory.h"

#include <memory>
#include <span>
#include <vector>

namespace KXImageIO {

// GIF. Every frame of an animation holds the whole picture as it is shown.
class GIFImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe) { return probe.startsWith("GIF8"); }

protected:
    void loadImageData() override;

private:
    using Bytes = std::span<const uint8_t>;

    // Many animations leave it out, and browsers agreed on this one.
    static constexpr double usualDelay = 0.1;

    // What a frame draws over those before it.
    struct Part {
        AnimationCanvas::Dispose dispose = AnimationCanvas::Dispose::Keep;
        double delay = usualDelay; // seconds
        int transparentIndex = -1;
        KXRect region;
        bool isInterlaced = false;
        Bytes colors;
        int indexBits = 0;
        Bytes blocks; // from its first block of codes to the end of the file
    };

    void readParts(ByteCursor file);
    void readXMP(ByteCursor &file);
    void readPart(ByteCursor &file, Part part);
    static std::shared_ptr<Palette> paletteOf(const Part &part);

    void loadPicture(const Part &part);
    void loadAnimation();
    KXRect visibleRegion(const Part &part) const;
    std::vector<uint8_t> indicesOf(const Part &part) const;
    static void draw(const Part &part, const KXRect &visible, Bytes indices, AnimationCanvas &canvas);

    Bytes m_file;
    KXSize m_size;
    std::vector<Part> m_parts;
};

} // namespace KXImageIO
