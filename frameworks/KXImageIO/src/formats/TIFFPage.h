#pragma once

#include "KXRect.h"
#include "LayerFormat.h"
#include "TIFFSamples.h"

#include <stdexcept>
#include <vector>

#include <tiffio.h>

namespace KXImageIO {

// What the tags of a TIFF page tell of its pixels.
struct TIFFPage {
    // A page whose pixels make no picture.
    struct Unsupported : std::runtime_error {
        Unsupported()
            : std::runtime_error("TIFF format not supported")
        {
        }
    };

    // Reads the present directory.
    explicit TIFFPage(TIFF *tiff);

    KXSize size;
    LayerFormat format;

    // libtiff makes colours of the pixels: bytes of red, green, blue and alpha.
    bool throughRGBA = false;

    // Without it:
    TIFFSampleType type;
    int samples = 1; // a pixel
    std::vector<int> shown; // those that go into the layer, alpha last
    bool invertsColors = false;
    bool multipliedByAlpha = false;
    bool signedLab = false;

    bool separate = false; // one plane after the other
    bool tiled = false; // else in strips
    int blockWidth = 0; // of a tile or strip
    int blockRows = 0;

private:
    void readLayout(TIFF *tiff);
    void readSampleType(TIFF *tiff);
    void readColors(TIFF *tiff, int photometric);
    void readAlpha(TIFF *tiff);
    void readPalette(TIFF *tiff);
    void readWhitePoint(TIFF *tiff);
    void readResolution(TIFF *tiff);
    void readProfile(TIFF *tiff);
};

} // namespace KXImageIO
