#pragma once

#include <QImage>

class QVideoFrame;
struct AVBufferPool;
struct AVFrame;
struct SwsContext;

// Turns the frames of a movie into opaque pixels of a size, by the matrix and the range that they name. The
// image is null where that fails. For one thread at a time.
class FrameConverter {
public:
    FrameConverter() = default;
    ~FrameConverter();
    FrameConverter(const FrameConverter &) = delete;
    FrameConverter &operator=(const FrameConverter &) = delete;

    QImage convert(const AVFrame &frame, QSize size);
    // QVideoFrame's own conversion goes through OpenGL, and takes seconds without a graphics card. A frame of
    // full range doesn't always say so itself.
    QImage convert(QVideoFrame frame, QSize size, bool isFullRange);

private:
    QImage makeImage(QSize size);

    SwsContext *m_scaler = nullptr;
    AVBufferPool *m_pool = nullptr;
    QSize m_pooledSize;
};
