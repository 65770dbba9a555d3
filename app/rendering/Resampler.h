#pragma once

#include "Pixel.h"
#include "RenderImage.h"
#include "ResamplingKernel.h"

#include <vector>

// Brings a source to the output's size, straightened and cropped, in stored orientation. Each output pixel is
// a weighted average that depends on its own place only, so any tiling gives the same pixels.
class Resampler {
public:
    // Memory that is used again from one area to the next; each thread has its own.
    struct Buffers {
        std::vector<uint8_t> bytes;
        std::vector<Pixel> source;
        std::vector<Pixel> row;
        std::vector<ResamplingKernel::Taps> columns;
    };

    Resampler(const PixelSource &source, const PictureGeometry &geometry);

    // Whether the output's pixels are the source's, only elsewhere; then where the first one is found.
    bool isCopy() const { return m_isCopy; }
    QPoint copyOrigin() const;
    // A side for areas whose source pixels stay within the second-level cache.
    int bestSide() const;

    // In the source's samples, multiplied by alpha if it has any.
    void copyPixels(Pixel *pixels, const QRect &area, Buffers &buffers) const;

private:
    void copyStraight(Pixel *pixels, const QRect &area, Buffers &buffers) const;
    void copyTurned(Pixel *pixels, const QRect &area, Buffers &buffers) const;
    // Places beyond the source repeat its edge.
    void fetch(Pixel *pixels, const QRect &rect, Buffers &buffers) const;
    void fetchInside(Pixel *pixels, const QRect &rect, size_t stride, Buffers &buffers) const;

    const PixelSource &m_source;
    const QRect m_bounds;
    const bool m_hasAlpha;
    const QTransform m_toSource; // from middles of output pixels to middles of source pixels
    const bool m_isTurned;
    const ResamplingKernel m_columns;
    const ResamplingKernel m_rows;
    const bool m_isCopy;
};
