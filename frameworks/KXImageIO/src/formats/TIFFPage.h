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

    // What the file must be able to hold.
    uint64_t claimedBytes() const;
    // It has the page's shape and kind of pixels.
    bool isCopyOf(const TIFFPage &page) const;

    KXSize size;
    TIFFSampleType type;
    int samples = 1; // a pixel
    bool separate = false; // one plane after the other
    bool tiled = false; // else in strips
    bool byRows = false; // its strips are too tall to be held; a block is a few of their rows
    int blockWidth = 0; // of a tile or strip
    int blockRows = 0;

    LayerFormat format;
    // libtiff makes colours of the pixels: bytes of red, green, blue and alpha. Otherwise, the rest tells
    // how.
    bool throughRGBA = false;
    std::vector<int> shown; // the samples that go into the layer, alpha last
    bool invertsColors = false;
    bool multipliedByAlpha = false;
    LabCoding labCoding = LabCoding::Offset;

private:
    void readLayout(TIFF *tiff);
    void readSampleType(TIFF *tiff);
    void readColors(TIFF *tiff, int photometric);
    void readAlpha(TIFF *tiff, int photometric);
    void readPalette(TIFF *tiff);
    void readLab(TIFF *tiff, int photometric);
    void readResolution(TIFF *tiff);
    void readProfile(TIFF *tiff);
};

} // namespace KXImageIO
