#include "ItemCopy.h"

#include "support.h"

#include <cstdio>
#include <fcntl.h>
#include <fstream>
#include <set>
#include <sys/stat.h>
#include <thread>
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

TEST(ItemCopy, OfAHoleTakesNoRoom)
{
    const TempFolder folder;
    writeFile(folder / "a.jpg", "begin");
    fs::resize_file(folder / "a.jpg", 100 << 20);
    std::ofstream(folder / "a.jpg", std::ios::app) << "end";
    fs::resize_file(folder / "a.jpg", 200 << 20);
    ItemCopy().makeSure(folder / "a.jpg", folder / "b.jpg"); // compares them
    struct stat status;
    ASSERT_EQ(stat((folder / "b.jpg").c_str(), &status), 0);
    EXPECT_LT(status.st_blocks, 1000);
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

// As the user's own they would be followed.
TEST(ItemCopy, HasNoLinksOfOthersToWhatIsNotInIt)
{
    constexpr uid_t stranger = 12345;
    const TempFolder folder;
    fs::create_directories(folder / "trip/sub");
    const std::pair<const char *, fs::path> links[] = {{"a", "sub/a.jpg"}, {"sub/b", "../b.jpg"},
        {"c", "../private"}, {"d", folder / "private"}, {"sub/e", "../../private"},
        {"f", "sub/../../private"}};
    for (const auto &[name, target] : links) {
        fs::create_symlink(target, folder / "trip" / name);
        if (lchown((folder / "trip" / name).c_str(), stranger, gid_t(-1)) != 0)
            GTEST_SKIP() << "Only the administrator gives files to others.";
    }
    fs::create_symlink("../private", folder / "trip/own");
    ItemCopy().make(folder / "trip", folder / "copy");
    std::set<fs::path> copied;
    for (const fs::directory_entry &entry : fs::recursive_directory_iterator(folder / "copy"))
        copied.insert(entry.path().lexically_relative(folder / "copy"));
    EXPECT_EQ(copied, (std::set<fs::path>{"a", "own", "sub", "sub/b"}));
    // What is moved leaves nothing behind.
    EXPECT_THROW(ItemCopy().makeSure(folder / "trip", folder / "moved"), fs::filesystem_error);
}

// Another user swaps a subfolder for a link all the time.
TEST(ItemCopy, RemovesNothingWhereALinkInAFoldersPlaceLeads)
{
    const TempFolder folder;
    const fs::path home = folder / "home", subfolder = folder / "trip/sub", link = folder / "link";
    const auto fill = [](const fs::path &place) {
        fs::create_directories(place);
        for (int number = 0; number < 100; ++number)
            writeFile(place / std::to_string(number), "picture");
    };
    fill(home);
    for (int round = 0; round < 20; ++round) {
        fill(subfolder);
        fs::create_symlink(home, link);
        std::jthread other([&](const std::stop_token &stop) {
            while (!stop.stop_requested())
                renameat2(AT_FDCWD, subfolder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
        });
        ItemCopy copy;
        try {
            copy.make(folder / "trip", folder / std::to_string(round));
            copy.removeOriginals();
        } catch (const fs::filesystem_error &) { // it met a link where a folder was
        }
        other = {};
        fs::remove_all(folder / "trip");
        fs::remove_all(link);
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(home), {}), 100);
}
