#include "ImageLoadFlags.h"

#include "Image.h"

namespace KXImageIO {

KXSize ImageLoadFlags::getScaledSize(KXSize size) const
{
    return scaled && !requestedSize.isEmpty() ? Image::resize(size, requestedSize, false) : size;
}

} // namespace KXImageIO
