#include "ImageIOInitialize.h"

#include "Metadata.h"

#include <tiffio.h>

namespace KXImageIO {

void ImageIOInitialize()
{
    Metadata::initialize();
    // The codec would print to the terminal.
    TIFFSetWarningHandler(nullptr);
    TIFFSetErrorHandler(nullptr);
}

} // namespace KXImageIO
