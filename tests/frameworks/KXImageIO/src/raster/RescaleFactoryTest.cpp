#include "RescaleFactory.h"

#include "support.h"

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
