#include "FileCrew.h"

#include <atomic>

#include "support.h"

using namespace std::chrono_literals;

TEST(FileCrew, FinishesWhatItHasBegun)
{
    const auto begun = std::make_shared<std::atomic<size_t>>(0);
    const auto read = [begun](size_t file) {
        ++*begun;
        std::this_thread::sleep_for(file == 0 ? 0ms : 700ms);
    };
    FileCrew crew;
    const std::vector<size_t> done = crew.work(std::vector<uint64_t>(1000, 1), read, 100ms, {});
    EXPECT_EQ(done.size(), *begun);
}
