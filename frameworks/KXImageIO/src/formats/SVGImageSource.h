#pragma once

#include "ImageSource.h"

namespace KXImageIO {

struct Probe;

// Drawings, drawn at the size that the load asks for.
class SVGImageSource : public ImageSource {
public:
    // The root element may follow declarations, comments and a document type.
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;
};

} // namespace KXImageIO
