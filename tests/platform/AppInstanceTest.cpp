#include "AppInstance.h"

#include "support.h"

#include <future>

using namespace std::chrono_literals;
using Arguments = AppInstance::Arguments;

TEST(AppInstanceTest, HandsLaterStartsToTheFirst)
{
    const Arguments arguments{"/tmp/caf\xe9 \n.jpg", std::string(100000, 'a')};
    EXPECT_FALSE(AppInstance().handOver(arguments)); // nobody is there
    std::vector<Arguments> taken;
    const auto handOver = [&] {
        auto isTaken = std::async(std::launch::async, [&] { return AppInstance().handOver(arguments); });
        EXPECT_TRUE(waitFor([&] { return isTaken.wait_for(0s) == std::future_status::ready; }));
        return isTaken.get();
    };
    {
        AppInstance first;
        first.listen([&](const Arguments &opened) { taken.push_back(opened); });
        EXPECT_TRUE(handOver());
        EXPECT_TRUE(handOver());
        EXPECT_THAT(taken, testing::ElementsAre(arguments, arguments));
    }
    EXPECT_FALSE(handOver());
}
