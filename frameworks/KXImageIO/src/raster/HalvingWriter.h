#pragma once

#include "KXRect.h"
#include "LayerFormat.h"
#include "RowSink.h"

#include <memory>

namespace KXImageIO {

// The size of a picture's next halved layer. Odd sides are rounded up.
inline KXSize halvedSize(KXSize size)
{
    return {(size.width + 1) / 2, (size.height + 1) / 2};
}

// Hands on rows of half the width, half as many: averages of two by two pixels, colours weighted by alpha.
std::unique_ptr<RowSink> makeHalvingWriter(
    KXSize source, const LayerFormat &format, std::unique_ptr<RowSink> next);

} // namespace KXImageIO
