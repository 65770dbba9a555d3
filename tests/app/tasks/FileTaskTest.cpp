#include "FileTask.h"

#include <atomic>
#include <latch>

#include "KXFileOperation.h"
#include "support.h"

namespace {

// Its first three items go on only when all three have begun and the test lets them.
class MeetingTask : public FileTask {
public:
    MeetingTask()
        : FileTask({.waiting = "Waiting for export...", .status = "“%1” (%2 of %3)"}, 4, {}, 3)
    {
    }

    std::latch meeting{4};
    std::atomic<int> begun = 0;
    int begunAtStart = -1;
    int begunAtEnd = -1;

private:
    QString nameOf(size_t item) const override { return QChar('a' + int(item)); }
    void begin(const std::stop_token &) override { begunAtStart = begun; }
    void finish(const std::stop_token &) override { begunAtEnd = begun; }
    Outcome process(size_t item, const std::stop_token &) override
    {
        setProgress(item, 0.5);
        ++begun;
        if (item < 3)
            meeting.arrive_and_wait();
        return Outcome::Done;
    }
};

} // namespace

TEST(FileTaskTest, WorksOnSeveralItemsAtOnceAndEndsEvenIfItNeverBegan)
{
    KXFileOperation operations;
    const auto running = std::make_shared<MeetingTask>();
    operations.addFileOperation(running);
    EXPECT_TRUE(waitFor([&] { return running->begun == 3; }));
    EXPECT_EQ(running->progress().done, 1.5 / 4);

    const auto waiting = std::make_shared<MeetingTask>();
    int ends = 0;
    waiting->ended = [&] { ++ends; };
    operations.addFileOperation(waiting);
    EXPECT_EQ(waiting->progress().status, "Waiting for export...");
    operations.stopTask(waiting);

    running->meeting.count_down();
    EXPECT_TRUE(waitFor([&] { return operations.numberOfTasks() == 0; }));
    EXPECT_EQ(running->progress().status, "“d” (4 of 4)");
    EXPECT_EQ(running->begunAtStart, 0);
    EXPECT_EQ(running->begunAtEnd, 4);
    EXPECT_EQ(waiting->begunAtEnd, -1);
    EXPECT_EQ(ends, 1);
}
