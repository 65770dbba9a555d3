#pragma once

#include "MovieLibrary.h"

struct AVBufferPool;
struct AVFrame;
struct SwsContext;

// Goes by the matrix and the range that the frames name.
class FrameConverter : public MovieFrameConverter {
public:
    FrameConverter() = default;
    ~FrameConverter() override;
    FrameConverter(const FrameConverter &) = delete;
    FrameConverter &operator=(const FrameConverter &) = delete;

    QImage convert(const AVFrame &frame, QSize size);
    // QVideoFrame's own conversion goes through OpenGL, and takes seconds without a graphics card.
    QImage convert(QVideoFrame frame, QSize size, bool isFullRange) override;

private:
    QImage makeImage(QSize size);

    SwsContext *m_scaler = nullptr;
    AVBufferPool *m_pool = nullptr;
    QSize m_pooledSize;
};
