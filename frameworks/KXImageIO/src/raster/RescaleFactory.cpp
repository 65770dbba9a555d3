#include "RescaleFactory.h"

#include "HalvingWriter.h"
#include "ResamplingWriter.h"
#include "TileWriter.h"

#include <algorithm>
#include <stdexcept>

namespace KXImageIO {

std::unique_ptr<FilterWriter> RescaleFactory::buildRescaleFilter(
    KXSize source, std::shared_ptr<Layer> layer, std::vector<std::shared_ptr<Layer>> halved)
{
    const LayerFormat &format = layer->format();
    std::unique_ptr<RowSink> sink;
    for (size_t i = halved.size(); i > 0; --i) {
        const KXSize larger = i > 1 ? halved[i - 2]->size() : layer->size();
        if (halved[i - 1]->size() != halvedSize(larger))
            throw std::invalid_argument("a halved layer has the wrong size");
        sink =
            makeHalvingWriter(larger, format, std::make_unique<TileWriter>(halved[i - 1], std::move(sink)));
    }
    sink = std::make_unique<TileWriter>(layer, std::move(sink));
    if (source != layer->size())
        sink = makeResamplingWriter(source, layer->size(), format, std::move(sink));
    return std::unique_ptr<FilterWriter>(new FilterWriter(*layer, source, std::move(sink)));
}

std::vector<std::shared_ptr<Layer>> RescaleFactory::halvedLayers(const Layer &layer, int smallestSide)
{
    std::vector<std::shared_ptr<Layer>> result;
    for (KXSize size = halvedSize(layer.size());
         std::max(size.width, size.height) >= std::max(smallestSide, 2); size = halvedSize(size)) {
        result.push_back(std::make_shared<Layer>(size, layer.format()));
    }
    return result;
}

} // namespace KXImageIO
