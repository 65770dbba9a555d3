#include "LabToRGBConverter.h"

#include "Layer.h"
#include "RescaleFactory.h"

#include "support.h"

using namespace KXImageIO;

namespace {

struct LabCase {
    const char *name;
    std::array<float, 3> lab;
    std::array<int, 3> rgb;
};

// The white of daylight at 5000 kelvin.
constexpr float d50[] = {0.3457f, 0.3585f};

class LabToRGBConverterTest : public testing::TestWithParam<LabCase> {
protected:
    template <typename T>
    void expectRGB(BitmapType type, const float (&white)[2], const std::vector<T> &pixel)
    {
        const LayerFormat format{.type = type,
            .colorModel = ColorModel::Lab,
            .converter = std::make_shared<LabToRGBConverter>(white[0], white[1], type)};
        const auto layer = std::make_shared<Layer>(KXSize{1, 1}, format);
        RescaleFactory::buildRescaleFilter({1, 1}, layer)->writeLine(pixel);
        uint8_t rgba[4];
        layer->copyToRGBA(rgba, {0, 0, 1, 1}, 4);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(rgba[i], GetParam().rgb[i], 2);
        EXPECT_EQ(rgba[3], 255);
    }
};

} // namespace

TEST_P(LabToRGBConverterTest, ConvertsBothKindsOfLayers)
{
    const auto &[l, a, b] = GetParam().lab;
    expectRGB<float>(BitmapType::Float, d50, {l * 2.56f, a, b});
    expectRGB<uint8_t>(BitmapType::UInt8, d50,
        {uint8_t(std::lround(l * 2.55f)), uint8_t(std::lround(a + 128)), uint8_t(std::lround(b + 128))});
}

// The sRGB values are those of a colour management system.
INSTANTIATE_TEST_SUITE_P(Colors, LabToRGBConverterTest,
    testing::Values( //
        LabCase{"White", {100, 0, 0}, {255, 255, 255}}, //
        LabCase{"Orange", {62.661f, 36.067f, 57.096f}, {224, 124, 47}}, //
        LabCase{"Blue", {49.927f, -4.880f, -21.925f}, {91, 122, 156}}, //
        LabCase{"AlmostBlack", {5, 1, -2}, {17, 16, 20}}),
    [](const auto &info) { return info.param.name; });
