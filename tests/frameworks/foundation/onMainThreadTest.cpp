/*
 * Checks that work handed over by another thread runs on the main one, and that its exception
 * reaches the thread that waits.
 */
#include "onMainThread.h"
#include "support.h"

#include <atomic>
#include <stdexcept>
#include <thread>

TEST(OnMainThread, WaitsForTheMainThreadAndRunsInlineThere)
{
    const auto mainThread = std::this_thread::get_id();
    std::atomic<bool> ran = false;
    std::atomic<bool> answer = false;
    std::thread worker([&] {
        answer = onMainThreadAndWait([&] { ran = std::this_thread::get_id() == mainThread; }) && ran;
    });
    // Has to come before join(), which would block the very thread that the worker is waiting for.
    EXPECT_TRUE(waitFor([&] { return answer.load(); }));
    worker.join();
    EXPECT_TRUE(onMainThreadAndWait([&] { ran = false; }));
    EXPECT_FALSE(ran);
}

TEST(OnMainThread, HandsAFailureToWhoeverWaits)
{
    std::atomic<bool> isDone = false;
    std::jthread worker([&] {
        EXPECT_THROW(onMainThreadAndWait([] { throw std::range_error("no"); }), std::range_error);
        isDone = true;
    });
    EXPECT_TRUE(waitFor([&] { return isDone.load(); }));
}
