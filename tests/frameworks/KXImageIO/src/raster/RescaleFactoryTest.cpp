#include "RescaleFactory.h"

#include "support.h"

#include <algorithm>
#include <random>

using namespace KXImageIO;
using testing::ElementsAre;

namespace {

std::shared_ptr<Layer> makeLayer(KXSize size, LayerFormat format)
{
    return std::make_shared<Layer>(size, format);
}

std::vector<uint8_t> packed(const Layer &layer)
{
    const size_t rowBytes = size_t(layer.size().width) * layer.format().planes;
    std::vector<uint8_t> samples(rowBytes * layer.size().height);
    layer.copyToPacked(samples.data(), KXRect(layer.size()), rowBytes);
    return samples;
}

} // namespace

TEST(RescaleFactoryTest, FillsHalvedLayersWithAverages)
{
    const KXSize size{5, 3};
    const auto layer = makeLayer(size, {.planes = 1});
    const auto halved = RescaleFactory::halvedLayers(*layer, 2);
    ASSERT_EQ(halved.size(), 2);
    const auto writer = RescaleFactory::buildRescaleFilter(size, layer, halved);
    const std::vector<uint8_t> rows{0, 4, 8, 8, 100, 8, 4, 8, 9, 100, 0, 2, 40, 80, 7};
    writer->writeLines(rows.data(), 5, 1);
    writer->writeLines(rows.data() + 5, 5, 2);

    EXPECT_EQ(halved[0]->size(), (KXSize{3, 2}));
    EXPECT_THAT(packed(*halved[0]), ElementsAre(4, 8, 100, 1, 60, 7));
    EXPECT_THAT(packed(*halved[1]), ElementsAre(18, 54));
}

// A part of a copy, written at any place, leaves the same pixels as a whole picture, and no trace in the
// layers that were copied.
TEST(RescaleFactoryTest, FillsPartsOfCopies)
{
    using Layers = std::vector<std::shared_ptr<Layer>>;
    const KXSize size{301, 203};
    const size_t rowBytes = size_t(size.width) * 4;
    const LayerFormat format{.planes = 4, .alpha = true};
    const auto newLayers = [&] {
        Layers layers{std::make_shared<Layer>(size, format, 64)};
        for (const auto &halved : RescaleFactory::halvedLayers(*layers.front(), 40))
            layers.push_back(halved);
        return layers;
    };
    const auto packedAll = [](const Layers &layers) {
        std::vector<std::vector<uint8_t>> all;
        for (const auto &layer : layers)
            all.push_back(packed(*layer));
        return all;
    };
    std::vector<uint8_t> picture(rowBytes * size_t(size.height));
    const auto writeWhole = [&](const Layers &layers) {
        RescaleFactory::buildRescaleFilter(size, layers.front(), {layers.begin() + 1, layers.end()})
            ->writeLines(picture.data(), rowBytes, size.height);
    };
    Layers layers = newLayers();
    writeWhole(layers);

    std::mt19937 random(1);
    const auto below = [&](int end) { return int(random() % unsigned(end)); };
    for (int step = 0; step < 40; ++step) {
        const int x = below(size.width), y = below(size.height);
        const KXRect changed(x, y, 1 + below(size.width - x), 1 + below(size.height - y));
        const bool isSame = step % 4 == 0;
        for (int row = 0; row < changed.height && !isSame; ++row)
            std::generate_n(picture.data() + size_t(y + row) * rowBytes + size_t(x) * 4, changed.width * 4,
                [&] { return uint8_t(random()); });

        Layers copies;
        for (const auto &layer : layers)
            copies.push_back(std::make_shared<Layer>(*layer));
        const auto before = packedAll(layers);
        const KXRect part = RescaleFactory::partToWrite(changed, copies);
        RescaleFactory::buildPartFilter(part, copies)
            ->writeLines(
                picture.data() + size_t(part.y) * rowBytes + size_t(part.x) * 4, rowBytes, part.height);

        const Layers whole = newLayers();
        writeWhole(whole);
        ASSERT_TRUE(packedAll(copies) == packedAll(whole)) << step;
        ASSERT_TRUE(packedAll(layers) == before) << step;
        EXPECT_EQ(copies.front()->ownBytes() == 0, isSame) << step;
        layers = copies;
    }
}

// A transparent pixel's colour must not shine through.
TEST(RescaleFactoryTest, WeightsColorsByAlpha)
{
    const LayerFormat format{.planes = 4, .alpha = true};
    const std::vector<uint8_t> row{200, 100, 50, 255, 0, 0, 0, 0};
    const auto halved = makeLayer({1, 1}, format);
    RescaleFactory::buildRescaleFilter({2, 1}, makeLayer({2, 1}, format), {halved})->writeLine(row);
    const auto resampled = makeLayer({1, 1}, format);
    RescaleFactory::buildRescaleFilter({2, 1}, resampled)->writeLine(row);
    EXPECT_THAT(packed(*halved), ElementsAre(200, 100, 50, 128));
    EXPECT_THAT(packed(*resampled), ElementsAre(200, 100, 50, 128));
}

// Both sides of a hard edge keep their values: no rings, no shift.
TEST(RescaleFactoryTest, ResamplesEdgesWithoutRings)
{
    const KXSize size{300, 300};
    const auto layer = makeLayer(size, {.planes = 3});
    const auto writer = RescaleFactory::buildRescaleFilter(size, layer);
    std::vector<uint8_t> row(900, 30);
    std::fill(row.begin() + 450, row.end(), 220);
    for (int y = 0; y < size.height; ++y)
        writer->writeLine(row);
    for (const KXSize target : {KXSize{40, 70}, KXSize{299, 1}, KXSize{700, 320}}) {
        const auto small = layer->rescale(target);
        ASSERT_TRUE(small->isComplete());
        const std::vector<uint8_t> samples = packed(*small);
        const int blur = 1 + target.width / size.width;
        for (int x = 0; x < target.width; ++x) {
            const int sample = samples[(size_t(target.height / 2) * target.width + x) * 3 + 1];
            if (x < target.width / 2 - blur)
                EXPECT_EQ(sample, 30);
            else if (x > target.width / 2 + blur)
                EXPECT_EQ(sample, 220);
            else
                EXPECT_TRUE(sample >= 30 && sample <= 220);
        }
    }
}
