#include "QuarvQueue.h"

#include "VolumeTable.h"
#include "support.h"

using testing::Contains;

namespace {

TEST(QuarvQueue, tellsWhatOtherProgramsDoInAFolder)
{
    const TempFolder folder;
    const std::string path = quoted(folder.path());
    const VolumeTable volumes;
    QuarvQueue queue;
    QuarvQueue::Names names;
    bool isWhole = false;
    const auto watch = queue.addPath(folder.path(), [&](const QuarvQueue::Names &changed) {
        names.insert(changed.begin(), changed.end());
        isWhole |= changed.empty();
    });
    ASSERT_TRUE(watch);

    const std::pair<std::string, std::string> cases[] = {
        {"echo one > a.jpg", "a.jpg"},
        {"echo more >> a.jpg", "a.jpg"},
        {"setfattr -n user.x -v 1 a.jpg", "a.jpg"},
        {"mv a.jpg $'b\\xff.jpg'", "b\xff.jpg"},
        {"rm b*", "b\xff.jpg"},
        {"mkdir c", "c"},
    };
    for (const auto &[command, name] : cases) {
        names.clear();
        output("cd " + path + " && bash -c " + quoted(command));
        EXPECT_TRUE(waitFor([&] { return names.contains(name); })) << command;
    }
    EXPECT_FALSE(isWhole);
    output("rm -r " + path);
    EXPECT_TRUE(waitFor([&] { return isWhole; }));
}

TEST(QuarvQueue, goesOnForOthersOfTheSameFolder)
{
    const TempFolder folder;
    const VolumeTable volumes;
    QuarvQueue queue;
    EXPECT_FALSE(queue.addPath(folder / "missing", {}));

    int first = 0;
    int second = 0;
    auto one = queue.addPath(folder.path(), [&](const QuarvQueue::Names &) { ++first; });
    const auto other = queue.addPath(folder.path(), [&](const QuarvQueue::Names &) { ++second; });
    one.reset();
    writeFile(folder / "a", "a");
    EXPECT_TRUE(waitFor([&] { return second > 0; }));
    EXPECT_EQ(first, 0);
}

} // namespace
