#pragma once

#include <cstddef>
#include <cstdint>

namespace KXImageIO {

// How a TIFF file stores its samples.
struct TIFFSampleType {
    int bits = 1;
    bool isSigned = false;
    bool isFloat = false;
    bool isIndex = false; // of a palette, and so no amount of anything
};

// In the functions below T is the sample of a layer: uint8_t, uint16_t or float. Integers stand for 0 to 1.

// Turns samples, as libtiff delivers them, into those of the layer. Sample i goes to destination[i * step].
template <typename T>
void expandBuffer(
    const uint8_t *samples, size_t count, const TIFFSampleType &type, T *destination, size_t step = 1);

// What the expanded samples of L*a*b* mean.
enum class LabCoding {
    Offset, // a and b have half of the range added
    Signed, // a and b are signed numbers
    Real,
};

// Whole pixels as the layer's converter wants them. Bytes are never real.
void convertLab(uint8_t *pixels, size_t count, int planes, LabCoding coding);
void convertLab(float *pixels, size_t count, int planes, LabCoding coding);

} // namespace KXImageIO
