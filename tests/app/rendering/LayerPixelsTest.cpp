#include "LayerPixels.h"

#include "Layer.h"
#include "RescaleFactory.h"

#include <gmock/gmock.h>

using namespace KXImageIO;

// Cyan and black, half covered and clear.
TEST(LayerPixels, KeepAlphaBesideFourInks)
{
    const auto layer = std::make_shared<Layer>(
        KXSize{2, 1}, LayerFormat{.planes = 5, .alpha = true, .colorModel = ColorModel::CMYK});
    const uint8_t inks[] = {255, 0, 0, 0, 128, 0, 0, 0, 255, 0};
    RescaleFactory::buildRescaleFilter(layer->size(), layer)->writeLines(inks, sizeof inks, 1);

    const LayerPixels pixels(layer, IVColorSpace::genericCMYK());
    EXPECT_TRUE(pixels.hasAlpha());
    EXPECT_FALSE(pixels.colorSpace().isCMYK());
    ASSERT_FALSE(pixels.hasBytes());
    float colors[8];
    pixels.copyPixels(colors, QRect(0, 0, 2, 1), sizeof colors);
    EXPECT_LT(colors[0], 0.4);
    EXPECT_GT(colors[2], 0.7);
    EXPECT_NEAR(colors[3], 0.5, 0.01);
    EXPECT_LT(colors[4], 0.3);
    EXPECT_EQ(colors[7], 0);
}
