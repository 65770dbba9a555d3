#include "ImageLoadFlags.h"

#include "Image.h"

namespace KXImageIO {

KXSize ImageLoadFlags::getScaledSize(KXSize size) const
{
    if (!scaled || requestedSize.isEmpty())
        return size;
    return fit ? Image::resize(size, requestedSize, false) : requestedSize;
}

} // namespace KXImageIO
