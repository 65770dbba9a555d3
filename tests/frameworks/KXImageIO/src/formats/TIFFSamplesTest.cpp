#include "TIFFSamples.h"

#include "support.h"

#include <utility>
#include <vector>

using namespace KXImageIO;

namespace {

template <typename T> std::vector<T> expanded(const std::vector<uint8_t> &bytes, const TIFFSampleType &type)
{
    std::vector<T> samples(bytes.size() * 8 / size_t(type.bits));
    expandBuffer(bytes.data(), samples.size(), type, samples.data());
    return samples;
}

// Files of these kinds exist, but the tools at hand write them wrong.
TEST(TIFFSamplesTest, expandsWhatFewProgramsWrite)
{
    using testing::ElementsAre;
    EXPECT_THAT(expanded<uint8_t>({0b00001111, 0b10100000}, {.bits = 3}), ElementsAre(0, 109, 255, 73, 0));
    EXPECT_THAT(expanded<uint16_t>({0, 0x80, 0, 0, 0xff, 0x7f}, {.bits = 16, .isSigned = true}),
        ElementsAre(0, 0x8000, 0xffff));
    EXPECT_THAT(expanded<float>({0xff, 0xff, 0xff, 0, 0, 0}, {.bits = 24}), ElementsAre(1, 0));
    EXPECT_THAT(expanded<float>({0, 0, 0, 0, 0, 0, 0, 0x80}, {.bits = 64}), ElementsAre(0.5f));
    EXPECT_THAT(
        expanded<float>({0, 0, 0x3f, 0, 0x80, 0xbe}, {.bits = 24, .isFloat = true}), ElementsAre(1, -0.75f));
}

TEST(TIFFSamplesTest, knowsTheCodingsOfLab)
{
    using enum LabCoding;
    const std::pair<LabCoding, std::vector<float>> half[] = {
        {Offset, {0.5f, 0.75f, 0.25f}}, {Signed, {0.5f, 0.25f, 0.75f}}, {Real, {50, 64, -64}}};
    for (auto [coding, pixel] : half) {
        convertLab(pixel.data(), 1, 3, coding);
        EXPECT_THAT(pixel, testing::ElementsAre(128, 64, -64)) << int(coding);
    }
}

} // namespace
