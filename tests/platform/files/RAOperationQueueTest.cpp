#include "RAOperationQueue.h"

#include <atomic>
#include <latch>
#include <string>

#include "support.h"

namespace {

// Keeps a queue's only thread busy until the test says so.
struct Blocker {
    explicit Blocker(RAOperationQueue &queue)
    {
        queue.addOperation([this](std::stop_token) {
            started.count_down();
            end.wait();
        });
        started.wait();
    }

    std::latch started{1};
    std::latch end{1};
};

} // namespace

TEST(RAOperationQueue, runsTheNewestFirst)
{
    RAOperationQueue queue(1);
    Blocker blocker(queue);
    std::string order;
    const auto add = [&](char name) { return [&order, name](std::stop_token) { order += name; }; };
    queue.addHighPriorityOperation(add('h'));
    queue.addOperation(add('a'));
    queue.addOperation(add('b'));
    const std::stop_source unwanted = queue.addOperation(add('x'));
    queue.addOperation(add('c'));
    EXPECT_TRUE(queue.cancelOperation(unwanted));
    EXPECT_EQ(queue.operationCount(), 4);
    blocker.end.count_down();
    queue.waitUntilDone();
    EXPECT_EQ(order, "hcba");
}

TEST(RAOperationQueue, keepsToItsLimitAndSurvivesExceptions)
{
    RAOperationQueue queue(3);
    std::atomic<int> running = 0;
    std::atomic<int> most = 0;
    std::atomic<int> done = 0;
    for (int i = 0; i < 2000; ++i) {
        queue.addOperation([&](std::stop_token) {
            const int now = ++running;
            for (int before = most; before < now && !most.compare_exchange_weak(before, now);) { }
            --running;
            if (++done == 1)
                throw std::runtime_error("intended");
        });
    }
    queue.waitUntilDone();
    EXPECT_EQ(done, 2000);
    EXPECT_LE(most, 3);
}

TEST(RAOperationQueue, endsWithWorkLeft)
{
    std::atomic<int> done = 0;
    {
        RAOperationQueue queue(1);
        std::latch started{1};
        queue.addOperation([&](std::stop_token stop) {
            started.count_down();
            while (!stop.stop_requested())
                std::this_thread::yield();
            queue.addOperation([&](std::stop_token) { ++done; });
        });
        started.wait();
        queue.addOperation([&](std::stop_token) { ++done; });
    }
    EXPECT_EQ(done, 0);
}

TEST(RAOperationQueue, waitsWhileSuspended)
{
    RAOperationQueue queue(2);
    std::atomic<int> done = 0;
    queue.setSuspended(true);
    queue.addOperation([&](std::stop_token) { ++done; });
    EXPECT_EQ(queue.operationCount(), 1);
    queue.setSuspended(false);
    queue.waitUntilDone();
    EXPECT_EQ(done, 1);
}
