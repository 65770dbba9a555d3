#pragma once

#include "FilterWriter.h"

#include <memory>
#include <vector>

namespace KXImageIO {

class RescaleFactory {
public:
    // A writer for a decoder that delivers the source size: a plain one when the layer has that size, else a
    // resampling one. The halved layers, each half as large as the one before, are filled along with the
    // layer.
    static std::unique_ptr<FilterWriter> buildRescaleFilter(
        KXSize source, std::shared_ptr<Layer> layer, std::vector<std::shared_ptr<Layer>> halved = {});

    // Empty layers for it, largest first: halves, quarters and so on, as long as the longer side has at least
    // so many pixels.
    static std::vector<std::shared_ptr<Layer>> halvedLayers(const Layer &layer, int smallestSide);
};

} // namespace KXImageIO
