#include "MadeFileTest.h"

#include <cstring>
#include <fstream>

#include <ImfChannelList.h>
#include <ImfFrameBuffer.h>
#include <ImfHeader.h>
#include <ImfOutputFile.h>
#include <ImfRgbaFile.h>

using namespace KXImageIO;

namespace {

// Newer versions forget that these files hold linear light.
constexpr char ByConvert[] = "convert picture -set colorspace RGB -colorspace sRGB";

const Made madeFiles[] = {
    {"Colors", "convert photo.png EXR:picture", ByConvert, 0.001},
    {"Grey", "convert photo.png -define exr:color-type=Y EXR:picture",
        "convert picture -set colorspace LinearGray -colorspace sRGB", 0.001},
    {"Tiles", "convert photo.png EXR:rows.exr && exrmaketiled -t 8 8 -z piz rows.exr picture", ByConvert,
        0.001},
};

INSTANTIATE_TEST_SUITE_P(EXR, MadeFileTest, testing::ValuesIn(madeFiles),
    [](const auto &info) { return std::string(info.param.name); });

using Box = Imath::Box2i;

float valueAt(int x, int y)
{
    return float(x + 8 * y) / 64;
}

// Colours are white, covered by an alpha that tells where a pixel is.
void writeFile(const std::string &path, const Box &display, const Box &data)
{
    const int width = data.max.x - data.min.x + 1;
    std::vector<Imf::Rgba> pixels;
    for (int y = data.min.y; y <= data.max.y; ++y) {
        for (int x = data.min.x; x <= data.max.x; ++x) {
            const float alpha = valueAt(x, y);
            pixels.emplace_back(alpha, alpha, alpha, alpha);
        }
    }
    Imf::RgbaOutputFile file(path.c_str(), display, data, Imf::WRITE_RGBA);
    file.setFrameBuffer(pixels.data() - data.min.x - data.min.y * width, 1, size_t(width));
    file.writePixels(data.max.y - data.min.y + 1);
}

TEST(EXRImageSourceTest, passesOverHugeAttributes)
{
    const TempFolder folder;
    const Box row({0, 0}, {3, 0});
    writeFile(folder / "small", row, row);
    std::string file = readFile(folder / "small");
    constexpr size_t start = 8; // of the header
    constexpr uint32_t length = 65 << 20;
    std::string attribute("a\0table\0....", 12);
    std::memcpy(&attribute[8], &length, sizeof length);
    // Behind the header stands where the only row does.
    size_t place = start;
    uint64_t told = 0;
    for (; std::memcpy(&told, &file[place], sizeof told), told != place + sizeof told; ++place) { }
    told += 2 * (attribute.size() + length);
    std::memcpy(&file[place], &told, sizeof told);

    std::ofstream picture(folder / "picture");
    picture << file.substr(0, start);
    for (int i = 0; i < 2; ++i)
        (picture << attribute).seekp(length, std::ios::cur);
    picture << file.substr(start) << std::flush;
    EXPECT_LT(bytesReadOf(folder / "picture"), 999'999);
    EXPECT_EQ(difference(pixelsOf(*loadFile(folder / "picture")), pixelsOf(*loadFile(folder / "small"))), 0);
}

TEST(EXRImageSourceTest, showsTheDisplayWindow)
{
    const TempFolder folder;
    const Box display({2, 1}, {5, 4});
    for (const Box &data : {display, Box({3, 2}, {4, 3}), Box({1, 0}, {7, 6}), Box({4, 0}, {6, 2})}) {
        writeFile(folder / "picture", display, data);
        const Pixels pixels = pixelsOf(*loadBytes(readFile(folder / "picture")));
        ASSERT_EQ(pixels.size, (KXSize{4, 4}));
        const float *pixel = pixels.samples.data();
        for (int y = display.min.y; y <= display.max.y; ++y) {
            for (int x = display.min.x; x <= display.max.x; ++x, pixel += 4) {
                const bool stored = data.intersects(Imath::V2i(x, y));
                EXPECT_EQ(pixel[3], stored ? valueAt(x, y) : 0);
                EXPECT_NEAR(pixel[0], stored ? 1 : 0, 0.001);
            }
        }
    }
}

// As programs for 3D name them.
TEST(EXRImageSourceTest, showsTheFirstLayerWithColors)
{
    const TempFolder folder;
    const std::string path = folder / "picture";
    const std::vector<half> light{half(0.25F), half(0.5F), half(1.0F)};
    {
        Imf::Header header(1, 1);
        Imf::FrameBuffer pixel;
        const std::pair<const char *, size_t> channels[] = {{"Depth.Z", 0}, {"Scene.Combined.B", 0},
            {"Scene.Combined.G", 1}, {"Scene.Combined.R", 2}, {"Scene.Shadow.B", 0}, {"Scene.Shadow.G", 0},
            {"Scene.Shadow.R", 0}};
        for (const auto &[name, value] : channels) {
            header.channels().insert(name, Imf::Channel(Imf::HALF));
            pixel.insert(name,
                Imf::Slice(
                    Imf::HALF, const_cast<char *>(reinterpret_cast<const char *>(&light[value])), 2, 2));
        }
        Imf::OutputFile file(path.c_str(), header);
        file.setFrameBuffer(pixel);
        file.writePixels(1);
    }
    const Pixels pixels = pixelsOf(*loadBytes(readFile(path)));
    ASSERT_EQ(pixels.size, (KXSize{1, 1}));
    EXPECT_NEAR(pixels.samples[0], 1, 0.001);
    EXPECT_NEAR(pixels.samples[1], 0.735, 0.001);
    EXPECT_NEAR(pixels.samples[2], 0.537, 0.001);
    EXPECT_EQ(pixels.samples[3], 1);
}

} // namespace
