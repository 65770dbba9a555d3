#include "ItemCopy.h"

#include "support.h"

#include <unistd.h>

namespace fs = std::filesystem;

TEST(ItemCopy, LeavesAloneWhatOthersPutInItsPlace)
{
    const TempFolder folder;
    fs::create_directories(folder / "trip/sub");
    for (const char *name : {"a.jpg", "trip/a.jpg", "trip/sub/b.jpg", "trip/c.jpg", "private"})
        writeFile(folder / name, name);
    fs::create_directory(folder / "home");
    fs::permissions(folder / "a.jpg", fs::perms(0666));
    fs::permissions(folder / "trip", fs::perms(0777));
    fs::permissions(folder / "private", fs::perms(0600));
    fs::permissions(folder / "home", fs::perms(0700));
    const auto copyAndSwap = [&](const char *item, const char *stranger) {
        const auto swap = [&](double) {
            if (!fs::is_symlink(folder / "copy")) {
                fs::rename(folder / "copy", folder / (std::string("my ") + item));
                fs::create_symlink(stranger, folder / "copy");
            }
        };
        ItemCopy({}, swap).make(folder / item, folder / "copy");
        fs::remove(folder / "copy");
    };
    copyAndSwap("a.jpg", "private");
    copyAndSwap("trip", "home");
    EXPECT_EQ(fs::status(folder / "private").permissions(), fs::perms(0600));
    EXPECT_EQ(fs::status(folder / "home").permissions(), fs::perms(0700));
    EXPECT_TRUE(fs::is_empty(folder / "home"));
    EXPECT_EQ(readFile(folder / "my trip/sub/b.jpg"), "trip/sub/b.jpg");
}

TEST(ItemCopy, OfAnotherUsersFileIsWrittenByNobodyElse)
{
    if (getuid() != AsUser::root)
        GTEST_SKIP() << "Only root can be two users.";
    const TempFolder folder;
    writeFile(folder / "a.jpg", "a");
    fs::permissions(folder / "a.jpg", fs::perms(06777));
    fs::permissions(folder.path(), fs::perms(0777));
    const AsUser user(AsUser::ordinary);
    ItemCopy().make(folder / "a.jpg", folder / "b.jpg");
    EXPECT_EQ(fs::status(folder / "b.jpg").permissions(), fs::perms(0755));
}
