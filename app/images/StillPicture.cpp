#include "StillPicture.h"

StillPicture::StillPicture(const QImage &image, QSize size, int orientation)
    : m_pixels(image)
    , m_size(size)
    , m_orientation(orientation)
{
}

std::shared_ptr<const PixelSource> StillPicture::pixels(int frame, QSize) const
{
    if (frame != 0)
        return nullptr;
    return {shared_from_this(), &m_pixels};
}
