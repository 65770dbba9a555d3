#pragma once

#include "Renderer.h"

// Draws with the processor, anywhere: no display, no window, no event loop.
class CpuRenderer : public Renderer {
public:
    // More than one thread is for callers who wait for one large picture; those who draw tiles from a pool of
    // workers need none.
    explicit CpuRenderer(int threads = 1);

    QImage render(const RenderImage &image, const QRect &region, const IVColorSpace &output,
        QImage::Format format = QImage::Format_ARGB32_Premultiplied,
        std::stop_token stop = {}) const override;

private:
    const int m_threads;
};
