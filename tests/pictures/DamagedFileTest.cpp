#include "DamagedFileTest.h"

#include <random>

using namespace KXImageIO;

// No single block of memory may be larger than this, whatever a file claims.
extern "C" const char *__asan_default_options();
extern "C" const char *__asan_default_options()
{
    return "max_allocation_size_mb=600";
}

namespace {

// The sanitizers and the test's time limit judge what happens on the way.
void expectAnOutcome(const std::string &bytes)
{
    constexpr int64_t fewPixels = 1 << 20;
    auto image = loadBytes(bytes);
    EXPECT_THAT(image->state(), testing::AnyOf(Image::State::Loaded, Image::State::Failed));
    if (image->size().area() < fewPixels)
        pixelsOf(*image);
}

} // namespace

void DamagedFileTest::SetUp()
{
    m_file = PictureFolder().make(GetParam().command, "picture");
    ASSERT_EQ(loadBytes(m_file)->failure(), "");
}

TEST_P(DamagedFileTest, survivesAnyEnd)
{
    constexpr size_t cuts = 50;
    for (size_t i = 0; i < cuts; ++i)
        expectAnOutcome(m_file.substr(0, m_file.size() * i / cuts));
}

TEST_P(DamagedFileTest, survivesWrongBytes)
{
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
        std::string damaged = m_file;
        // Every other time in the header, where it hurts most.
        const size_t range = i % 2 == 0 ? damaged.size() : std::min<size_t>(damaged.size(), 64);
        for (int flips = 0; flips < 3; ++flips)
            damaged[random() % range] = char(random());
        expectAnOutcome(damaged);
    }
}
