#pragma once

#include "FrameScaler.h"
#include "MovieFrameConverter.h"

struct AVBufferPool;

// QVideoFrame's own conversion goes through OpenGL, and takes seconds without a graphics card.
class FrameConverter : public MovieFrameConverter {
public:
    FrameConverter() = default;
    ~FrameConverter() override;
    FrameConverter(const FrameConverter &) = delete;
    FrameConverter &operator=(const FrameConverter &) = delete;

    QImage convert(QVideoFrame frame, QSize size, const KXImageIO::MovieColors &colors) override;

private:
    QImage makeImage(QSize size);

    FrameScaler m_scaler;
    AVBufferPool *m_pool = nullptr;
    QSize m_pooledSize;
};
