#pragma once

#include "RenderImage.h"

#include <stop_token>

#include <QImage>

// Turns a region of a recipe into pixels. Screen, thumbnails, printing and savers use it, from any thread. It
// draws with the processor, anywhere: no display, no window, no event loop.
// Pixels are resampled once, then adjusted, proofed and converted for the output. Until then they are floats
// in linear sRGB; from levels on, filters see sRGB-coded ones.
class CpuRenderer {
public:
    // More than one thread is for callers who wait for one large picture; those who draw tiles from a pool of
    // workers need none.
    explicit CpuRenderer(int threads = 1);

    // The region counts in the output's pixels. The format is one of four samples a pixel, of 8, 16 or 32
    // bits; any other throws std::invalid_argument. Any tiling gives the same pixels. A null image when
    // stopped.
    QImage render(const RenderImage &image, const QRect &region, const IVColorSpace &output,
        QImage::Format format = QImage::Format_ARGB32_Premultiplied, std::stop_token stop = {}) const;

private:
    const int m_threads;
};
