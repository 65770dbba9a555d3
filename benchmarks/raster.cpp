/*
 * Measures how fast rows of samples get into a Layer through the writers that RescaleFactory
 * builds, and how fast a part of a Layer comes out again as RGBA. The writing benchmarks make a
 * new Layer in each iteration, so its allocation is part of their time. The reading ones fill one
 * Layer before the loop and time the copying alone. Nearly everything runs with one, three and
 * four planes a pixel.
 */
#include "RescaleFactory.h"

#include <benchmark/benchmark.h>

using namespace KXImageIO;

// A picture of 24 megapixels, written in batches of 16 rows as a decoder delivers them.

namespace {

constexpr KXSize pictureSize{6000, 4000};

std::shared_ptr<Layer> makeLayer(KXSize size, int planes)
{
    // An even number of planes means that the last one is alpha: 1 and 3 have none, 4 has it.
    return std::make_shared<Layer>(size, LayerFormat{.planes = planes, .alpha = planes % 2 == 0});
}

void write(FilterWriter &writer, KXSize size, int planes)
{
    constexpr int batch = 16;
    const size_t rowBytes = size_t(size.width) * planes;
    // The same rows serve for each batch, so making them costs next to nothing. They hold 6000 * 4
    // * 16 = 384,000 bytes, enough for the widest picture with four planes; a wider one would read
    // past the end.
    static const std::vector<uint8_t> rows(size_t(pictureSize.width) * 4 * batch, 200);
    for (int y = 0; y < size.height; y += batch)
        writer.writeLines(rows.data(), rowBytes, batch);
}

std::shared_ptr<Layer> writtenLayer(int planes)
{
    const auto layer = makeLayer(pictureSize, planes);
    // The writer is a temporary that lives until write returns, while the layer is shared and
    // stays.
    write(*RescaleFactory::buildRescaleFilter(pictureSize, layer), pictureSize, planes);
    return layer;
}

void writing(benchmark::State &state)
{
    const int planes = int(state.range(0));
    for (auto _ : state) {
        const auto layer = makeLayer(pictureSize, planes);
        write(*RescaleFactory::buildRescaleFilter(pictureSize, layer), pictureSize, planes);
    }
}
BENCHMARK(writing)->ArgName("planes")->Arg(1)->Arg(3)->Arg(4)->Unit(benchmark::kMillisecond)->UseRealTime();

void writingWithHalvedLayers(benchmark::State &state)
{
    const int planes = int(state.range(0));
    for (auto _ : state) {
        const auto layer = makeLayer(pictureSize, planes);
        // The smaller layers are made anew for each picture and handed to the same writer, which
        // gets the rows only once.
        const auto halved = RescaleFactory::halvedLayers(*layer, 256);
        write(*RescaleFactory::buildRescaleFilter(pictureSize, layer, halved), pictureSize, planes);
    }
}
BENCHMARK(writingWithHalvedLayers)
    ->ArgName("planes")
    ->Arg(1)
    ->Arg(3)
    ->Arg(4)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// To a thumbnail: from the whole picture, and from an eighth of it as the JPEG decoder delivers it.
void shrinking(benchmark::State &state)
{
    const int planes = int(state.range(0));
    const int part = int(state.range(1));
    // Part 8 gives 750 x 500. The target of 400 x 267 has nearly the same proportions.
    const KXSize size{pictureSize.width / part, pictureSize.height / part};
    for (auto _ : state)
        write(*RescaleFactory::buildRescaleFilter(size, makeLayer({400, 267}, planes)), size, planes);
}
BENCHMARK(shrinking)
    ->ArgNames({"planes", "part"})
    ->ArgsProduct({{1, 3, 4}, {1, 8}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

template <typename Sample> void copyingToRGBA(benchmark::State &state)
{
    const auto layer = writtenLayer(int(state.range(0)));
    const KXRect part{1000, 1000, 2560, 1440};
    // Four samples a pixel whatever the layer has. The row length passed below is in bytes: 2560 *
    // 4 * 1 = 10,240 for uint8_t and 40,960 for float.
    std::vector<Sample> pixels(size_t(part.width) * part.height * 4);
    for (auto _ : state)
        layer->copyToRGBA(pixels.data(), part, part.width * 4 * sizeof(Sample));
}
BENCHMARK(copyingToRGBA<uint8_t>)->ArgName("planes")->Arg(1)->Arg(3)->Arg(4)->Unit(benchmark::kMillisecond);
BENCHMARK(copyingToRGBA<float>)->ArgName("planes")->Arg(1)->Arg(3)->Arg(4)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
