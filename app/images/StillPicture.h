#pragma once

#include "ImagePixels.h"
#include "Picture.h"

// One picture that stands for a file that is none: the poster of a movie.
class StillPicture : public Picture {
public:
    StillPicture(const QImage &image, QSize size, int orientation = 1);

    int numberOfFrames() const override { return 1; }
    QSize frameSize(int) const override { return m_size; }
    int frameOrientation(int) const override { return m_orientation; }
    bool isComplete() const override { return true; }
    std::shared_ptr<const PixelSource> pixels(int frame, QSize wanted) const override;

private:
    const ImagePixels m_pixels;
    const QSize m_size;
    const int m_orientation;
};
