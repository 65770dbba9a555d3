#pragma once

#include "PictureGeometry.h"

#include <cstddef>
#include <cstdint>
#include <memory>

class IVColorSpace;
class IVImageStandardFilters;

// Pixels that a recipe starts from: a layer of a decoded frame, a page, a poster. Any thread reads them.
class PixelSource {
public:
    virtual ~PixelSource() = default;

    virtual QSize size() const = 0;
    virtual const IVColorSpace &colorSpace() const = 0;
    // Four floats a pixel as they are stored, straight alpha or the fourth ink last; samples of 8 and 16 bits
    // run from 0 to 1. Grey is repeated.
    virtual void copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const = 0;
    // False when every pixel is opaque, which is quicker to draw, and for four inks.
    virtual bool hasAlpha() const { return true; }
    // The same as bytes, for sources that have no more.
    virtual bool hasBytes() const = 0;
    virtual void copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const = 0;
};

// Which steps of the adjustments take part.
enum class FilterKind {
    Full = 0,
    Unadjusted = 1, // no proofing either
    BeforeLevels = 2,
    BeforeCurve = 3,
};

// How a picture shall look: pixels and what happens to them, in this order. A value; drawing happens in a
// CpuRenderer.
struct RenderImage {
    // It may be smaller than the frame, and is enlarged to its size.
    std::shared_ptr<const PixelSource> source = {};
    PictureGeometry geometry = {};
    std::shared_ptr<const IVImageStandardFilters> filters = {}; // none: as stored
    FilterKind filterKind = FilterKind::Full;
    std::shared_ptr<const IVColorSpace> proofing = {}; // the device whose colours are imitated

    QSize size() const { return geometry.outputSize(); }
};
