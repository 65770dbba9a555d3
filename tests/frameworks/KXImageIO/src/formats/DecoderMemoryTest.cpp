#include "DecoderMemory.h"
#include "support.h"

#include <atomic>
#include <memory>
#include <thread>

using namespace KXImageIO;

namespace {

constexpr uint64_t most = uint64_t(900) << 20;

TEST(DecoderMemoryTest, waitsForRoomUntilStopped)
{
    auto first = std::make_unique<DecoderMemory>(most, std::stop_token());
    const DecoderMemory small(1000, std::stop_token());

    std::stop_source stop;
    std::jthread stopped([&] { EXPECT_THROW(DecoderMemory(most, stop.get_token()), std::runtime_error); });
    stop.request_stop();
    stopped.join();

    std::atomic<bool> hasRoom = false;
    std::jthread second([&] {
        const DecoderMemory waiting(most, std::stop_token());
        hasRoom = true;
    });
    EXPECT_FALSE(hasRoom);
    first.reset();
    EXPECT_TRUE(waitFor([&] { return hasRoom.load(); }));
}

// A raw file's preview is decoded while there is room for its sensor's data.
TEST(DecoderMemoryTest, neverLetsAThreadWaitForItself)
{
    const DecoderMemory sensor(most * 2, std::stop_token());
    std::stop_source stop;
    std::jthread neighbour([&] { EXPECT_THROW(DecoderMemory(1000, stop.get_token()), std::runtime_error); });
    const DecoderMemory preview(most, std::stop_token());
    stop.request_stop();
}

TEST(DecoderMemoryTest, letsAHugePictureRunAlone)
{
    const DecoderMemory huge(most * 100, std::stop_token());
    const DecoderMemory file(most, std::stop_token(), DecoderMemory::File); // has room of its own
    EXPECT_THROW(DecoderMemory(most * 1000, std::stop_token(), DecoderMemory::File), std::runtime_error);
}

} // namespace
