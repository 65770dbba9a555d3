#include "Layer.h"
#include "BitmapConverter.h"
#include "RescaleFactory.h"

#include "support.h"

#include <numeric>

using namespace KXImageIO;
using testing::Each;
using testing::ElementsAre;

namespace {

std::shared_ptr<Layer> makeLayer(KXSize size, LayerFormat format = {})
{
    return std::make_shared<Layer>(size, format);
}

template <typename T> std::vector<T> rgba(const Layer &layer, const KXRect &rect)
{
    std::vector<T> pixels(size_t(rect.size().area()) * 4, T(7));
    layer.copyToRGBA(pixels.data(), rect, size_t(rect.width) * 4 * sizeof(T));
    return pixels;
}

template <typename T> std::vector<T> packed(const Layer &layer)
{
    const size_t rowSamples = size_t(layer.size().width) * layer.format().planes;
    std::vector<T> samples(rowSamples * layer.size().height);
    layer.copyToPacked(samples.data(), KXRect(layer.size()), rowSamples * sizeof(T));
    return samples;
}

template <typename T> std::vector<T> noise(size_t count)
{
    std::vector<T> samples(count);
    uint32_t state = 1;
    for (T &sample : samples)
        sample = T((state = state * 1664525 + 1013904223) >> 16);
    return samples;
}

// One pixel written as it is delivered, read as four bytes.
struct FormatCase {
    const char *name;
    LayerFormat format;
    std::vector<uint16_t> delivered;
    PackedScanlineType order;
    std::vector<uint8_t> expected;
};

class LayerFormatTest : public testing::TestWithParam<FormatCase> { };

} // namespace

TEST(LayerTest, GivesBackWhatWasWrittenAcrossTiles)
{
    const KXSize size{1300, 1030};
    const auto layer = makeLayer(size);
    const auto rows = noise<uint8_t>(size_t(size.area()) * 3);
    const auto writer = RescaleFactory::buildRescaleFilter(size, layer);
    for (int y = 0; y < size.height; y += 100)
        writer->writeLines(&rows[size_t(y) * size.width * 3], size.width * 3, std::min(100, size.height - y));

    EXPECT_TRUE(layer->isComplete());
    EXPECT_EQ(packed<uint8_t>(*layer), rows);
    const size_t at = (size_t(511) * size.width + 511) * 3;
    const size_t below = at + size.width * 3;
    EXPECT_THAT(rgba<uint8_t>(*layer, {511, 511, 2, 2}),
        ElementsAre(rows[at], rows[at + 1], rows[at + 2], 255, rows[at + 3], rows[at + 4], rows[at + 5], 255,
            rows[below], rows[below + 1], rows[below + 2], 255, rows[below + 3], rows[below + 4],
            rows[below + 5], 255));
}

TEST(LayerTest, LeavesAloneWhatLiesOutsideAndClearsWhatHasNotArrived)
{
    const auto layer = makeLayer({2, 2}, {.planes = 1});
    const auto writer = RescaleFactory::buildRescaleFilter({2, 2}, layer);
    writer->writeLine<uint8_t>(std::vector<uint8_t>{10, 20});
    EXPECT_EQ(layer->rowsWritten(), 1);
    EXPECT_THAT(rgba<uint8_t>(*layer, {1, -1, 2, 3}),
        ElementsAre(7, 7, 7, 7, 7, 7, 7, 7, 20, 20, 20, 255, 7, 7, 7, 7, 0, 0, 0, 0, 7, 7, 7, 7));
}

TEST_P(LayerFormatTest, BecomesFourSamples)
{
    const FormatCase &test = GetParam();
    const auto layer = makeLayer({1, 1}, test.format);
    RescaleFactory::buildRescaleFilter({1, 1}, layer)->writeLine(test.delivered, test.order);
    EXPECT_EQ(rgba<uint8_t>(*layer, {0, 0, 1, 1}), test.expected);
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(rgba<float>(*layer, {0, 0, 1, 1})[i], test.expected[i] / 255.0, 0.002);
}

static const auto colors = std::make_shared<Palette>(Palette{{1, 2, 3}, {4, 5, 6}});
static const auto greys = std::make_shared<Palette>(Palette{{1, 1, 1}, {9, 9, 9, 128}});

INSTANTIATE_TEST_SUITE_P(Formats, LayerFormatTest,
    testing::Values( //
        FormatCase{"Grey", {.planes = 1, .type = BitmapType::UInt16}, {0x8080}, {}, {128, 128, 128, 255}},
        FormatCase{"GreyAlpha", {.planes = 2, .alpha = true}, {0x8080, 0x4040}, {}, {128, 128, 128, 64}},
        FormatCase{"Float", {.type = BitmapType::Float}, {65535, 257, 0}, {}, {255, 1, 0, 255}},
        FormatCase{"CMYK", {.planes = 4}, {257, 514, 771, 1028}, {}, {1, 2, 3, 4}},
        FormatCase{"BGRA", {.planes = 4, .alpha = true}, {257, 514, 771, 1028}, PackedScanlineType::BGR,
            {3, 2, 1, 4}},
        FormatCase{"Palette", {.planes = 1, .palette = colors}, {1}, {}, {4, 5, 6, 255}},
        FormatCase{"PaletteLacksIt", {.planes = 1, .palette = colors}, {2}, {}, {0, 0, 0, 255}},
        FormatCase{"GreyPalette", {.planes = 1, .palette = greys}, {1}, {}, {9, 9, 9, 128}},
        FormatCase{"PaletteAndAlpha", {.planes = 2, .alpha = true, .palette = colors}, {0, 0x8080}, {},
            {1, 2, 3, 128}}),
    [](const auto &info) { return info.param.name; });

// Their tiles are lower, so that a few rows of a picture that claims to be huge don't take much memory.
TEST(LayerTest, GivesBackVeryWidePictures)
{
    const KXSize size{1 << 20, 70};
    const auto layer = makeLayer(size, {.planes = 1});
    const auto rows = noise<uint8_t>(size_t(size.area()));
    RescaleFactory::buildRescaleFilter(size, layer)->writeLines(rows.data(), size.width, size.height);
    EXPECT_TRUE(packed<uint8_t>(*layer) == rows);
}
