#pragma once

#include "ImageSource.h"
#include "ImageSourceFactory.h"
#include "PNGAnimation.h"
#include "PNGDecoder.h"

#include <vector>

namespace KXImageIO {

// PNG and animated PNG. Every frame of an animation holds the whole picture as it is shown.
class PNGImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe) { return probe.startsWith("\x89PNG\r\n\x1A\n"); }

protected:
    void loadImageData() override;

private:
    void loadPicture();
    void writeRows(PNGDecoder &decoder);
    void writeInterlaced(PNGDecoder &decoder);
    void readPixels(PNGDecoder &decoder, std::vector<uint8_t> &pixels);
    void loadAnimation(const PNGAnimation &animation);
};

} // namespace KXImageIO
