/*
 * Puts together the chains of sinks that fill a layer and its halved copies. A chain is built from
 * its far end, since each sink owns the one after it: the smallest layer's first, then a halving
 * step before it, up to the largest, with resampling in front if the sizes differ. The layers must
 * be ordered from large to small, each half the one before.
 */
#include "RescaleFactory.h"

#include "HalvingWriter.h"
#include "ResamplingWriter.h"
#include "TileWriter.h"

#include <algorithm>
#include <span>
#include <stdexcept>
#include <utility>

namespace KXImageIO {

namespace {

// Fills a part of each layer, the first one largest.
std::unique_ptr<RowSink> makeSink(const KXRect &part, std::span<const std::shared_ptr<Layer>> layers)
{
    const Layer &layer = *layers.front();
    std::unique_ptr<RowSink> next;
    if (layers.size() > 1) {
        if (layers[1]->size() != halvedSize(layer.size()))
            throw std::invalid_argument("a halved layer has the wrong size");
        // Halving the corner is exact only for even x and y, which partToWrite provides for: a
        // part at 8, 4 of 16 by 8 becomes one at 4, 2 of 8 by 4.
        const KXSize half = halvedSize(part.size());
        next = makeHalvingWriter(part.size(), layer.format(),
            makeSink({part.x / 2, part.y / 2, half.width, half.height}, layers.subspan(1)));
    }
    return std::make_unique<TileWriter>(layers.front(), part, std::move(next));
}

} // namespace

std::unique_ptr<FilterWriter> RescaleFactory::buildRescaleFilter(
    KXSize source, std::shared_ptr<Layer> layer, std::vector<std::shared_ptr<Layer>> halved)
{
    halved.insert(halved.begin(), layer);
    auto sink = makeSink(KXRect(layer->size()), halved);
    // Rows that already have the layer's size skip resampling and arrive unchanged.
    if (source != layer->size())
        sink = makeResamplingWriter(source, layer->size(), layer->format(), std::move(sink));
    return std::unique_ptr<FilterWriter>(new FilterWriter(*layer, source, std::move(sink)));
}

// Rows must come at the part's own size, in the first layer's format; nothing is resampled.
std::unique_ptr<FilterWriter> RescaleFactory::buildPartFilter(
    const KXRect &part, const std::vector<std::shared_ptr<Layer>> &layers)
{
    return std::unique_ptr<FilterWriter>(
        new FilterWriter(*layers.front(), part.size(), makeSink(part, layers)));
}

KXRect RescaleFactory::partToWrite(const KXRect &changed, const std::vector<std::shared_ptr<Layer>> &layers)
{
    const KXSize size = layers.front()->size();
    // One pixel of the smallest layer covers this many of the largest: 4 for three layers.
    const int block = 1 << (layers.size() - 1);
    const auto blocksAlong = [block](int start, int length, int end) {
        // With blocks of 4 and an end of 30, a change of 6 from 5 widens to 4 up to 12. An empty
        // change still gives a block, and one past the end gives the last, 28 up to 30.
        const int first = std::min(start, end - 1) / block * block;
        const int last = std::max(start + length, first + 1);
        return std::pair(first, std::min((last + block - 1) / block * block, end) - first);
    };
    const auto [x, width] = blocksAlong(changed.x, changed.width, size.width);
    const auto [y, height] = blocksAlong(changed.y, changed.height, size.height);
    return {x, y, width, height};
}

std::vector<std::shared_ptr<Layer>> RescaleFactory::halvedLayers(const Layer &layer, int smallestSide)
{
    std::vector<std::shared_ptr<Layer>> result;
    // 1000 by 600 with a smallest side of 200 gives 500 by 300 and 250 by 150. The limit of 2 ends
    // the loop, since a side of 1 halves to 1 for ever.
    for (KXSize size = halvedSize(layer.size());
         std::max(size.width, size.height) >= std::max(smallestSide, 2); size = halvedSize(size)) {
        result.push_back(std::make_shared<Layer>(size, layer.format(), layer.tileSide()));
    }
    return result;
}

} // namespace KXImageIO
