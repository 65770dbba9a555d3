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

    // A writer for a part of such layers, largest first, that began as copies.
    static std::unique_ptr<FilterWriter> buildPartFilter(
        const KXRect &part, const std::vector<std::shared_ptr<Layer>> &layers);
    // The part to write where so much has changed: its pixels halve as they do in the whole picture.
    static KXRect partToWrite(const KXRect &changed, const std::vector<std::shared_ptr<Layer>> &layers);

    // Empty layers for a whole picture, largest first: halves, quarters and so on, as long as the longer side
    // has at least so many pixels.
    static std::vector<std::shared_ptr<Layer>> halvedLayers(const Layer &layer, int smallestSide);
};

} // namespace KXImageIO
