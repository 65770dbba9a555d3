#pragma once

#include "KXRect.h"
#include "LayerFormat.h"
#include "RowSink.h"

#include <memory>

namespace KXImageIO {

// Hands on the rows of the picture at another size. Colours are weighted by alpha.
std::unique_ptr<RowSink> makeResamplingWriter(
    KXSize source, KXSize target, const LayerFormat &format, std::unique_ptr<RowSink> next);

} // namespace KXImageIO
