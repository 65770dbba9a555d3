#pragma once

#include "documentMessages.h"

#include <memory>

#include <QImage>

class QVideoFrame;

// Turns the frames of a playing movie into opaque pixels of a size. For one thread at a time.
class MovieFrameConverter {
public:
    // Its library is loaded with the first one, since what that needs would slow every start. None where it
    // is missing.
    static std::unique_ptr<MovieFrameConverter> make();
    virtual ~MovieFrameConverter() = default;

    // By the colors that the movie's header tells, since players lose some. Null where that fails.
    virtual QImage convert(QVideoFrame frame, QSize size, const KXImageIO::MovieColors &colors) = 0;
};
