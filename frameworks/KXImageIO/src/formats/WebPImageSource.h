/*
 * Loads a WebP file through a demuxer that, with the colour profile and canvas size, is set up
 * under loadImageData and shared by the steps after it.
 */
#pragma once

#include "Handle.h"
#include "ImageSource.h"

#include <span>
#include <webp/demux.h>

namespace KXImageIO {

struct Probe;

// WebP, still or animated.
class WebPImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;

private:
    void readMetadata();
    std::span<const uint8_t> chunk(const char *name) const;
    void loadPicture();
    void loadAnimation();

    Handle<WebPDemuxer, WebPDemuxDelete> m_demuxer;
    std::shared_ptr<const ICCProfile> m_profile;
    KXSize m_canvas;
};

} // namespace KXImageIO
