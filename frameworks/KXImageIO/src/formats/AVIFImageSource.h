#pragma once

#include "Handle.h"
#include "ImageSource.h"

#include <avif/avif.h>

namespace KXImageIO {

struct Probe;

// AVIF: single pictures, grids and sequences.
class AVIFImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;

private:
    void decode();
    bool decodeBySystem(); // whether it could
    void readMetadata();
    void describeFrame(bool hasAlpha);
    void loadFrame();

    Handle<avifDecoder, avifDecoderDestroy> m_decoder;
};

} // namespace KXImageIO
