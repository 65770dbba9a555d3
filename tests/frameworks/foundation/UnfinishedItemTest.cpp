#include "UnfinishedItem.h"

#include "programFolders.h"
#include "support.h"

#include <sys/wait.h>

namespace fs = std::filesystem;

TEST(UnfinishedItem, IsRemovedLaterOnlyWhenItsProgramHasEnded)
{
    const TempFolder folder;
    fs::create_directory(folder / "card");
    if (fork() == 0) {
        const UnfinishedItem left(folder / "card/Trip");
        fs::create_directories(left.path() / "Day 1");
        _exit(0);
    }
    wait(nullptr);
    const UnfinishedItem inWork(folder / "a.jpg");
    writeFile(inWork.path(), "half");
    writeFile(programFolders::cache() / "unfinished/.vosk-1", folder.path()); // a note that was cut short

    fs::rename(folder / "card", folder / "taken out");
    UnfinishedItem::removeLeftovers();
    fs::rename(folder / "taken out", folder / "card");
    EXPECT_FALSE(fs::is_empty(folder / "card"));
    UnfinishedItem::removeLeftovers();
    EXPECT_TRUE(fs::is_empty(folder / "card"));
    EXPECT_EQ(readFile(inWork.path()), "half");
}

TEST(UnfinishedItem, IsRemovedWhenItsDiskIsThereAgain)
{
    const TempFolder folder;
    const fs::path card = folder / "card";
    fs::create_directory(card);
    {
        const UnfinishedItem item(card / "a.jpg");
        writeFile(item.path(), "half");
        fs::rename(card, folder / "taken out");
    }
    fs::create_directory(card); // another one
    UnfinishedItem::removeLeftovers();
    fs::remove(card);
    fs::rename(folder / "taken out", card);
    UnfinishedItem::removeLeftovers();
    EXPECT_TRUE(fs::is_empty(card));
}

TEST(UnfinishedItem, GivesBackWhatAnotherProgramWroteBeforeASwap)
{
    const struct {
        const char *content; // of what stands under the hidden name in the end
        const char *left;
    } cases[] = {{"new", ""}, {"old one", ""}, {"another program's", "another program's"}};
    for (const bool isKilled : {false, true}) {
        for (const auto &[content, left] : cases) {
            const TempFolder folder;
            const fs::path file = folder / "a.jpg";
            writeFile(file, "old one");
            const auto swap = [&] {
                UnfinishedItem made(file);
                writeFile(made.path(), "new");
                made.willSwap(file, FileState::ofTarget(file).value());
                if (content != std::string("new"))
                    fs::rename(file, made.path());
                if (*left)
                    writeFile(made.path(), content);
                writeFile(file, "in its place");
                if (isKilled)
                    _exit(0);
            };
            if (!isKilled)
                swap();
            else if (fork() == 0)
                swap();
            wait(nullptr);
            UnfinishedItem::removeLeftovers();
            EXPECT_EQ(output("ls -A " + quoted(folder.path())), *left ? "a 1.jpg\na.jpg\n" : "a.jpg\n");
            EXPECT_EQ(readFile(folder / "a 1.jpg"), left);
        }
    }
}

TEST(UnfinishedItem, LeavesAloneWhatALinkInItLeadsTo)
{
    const TempFolder folder;
    fs::create_directory(folder / "private");
    fs::permissions(folder / "private", fs::perms(0500));
    {
        const UnfinishedItem item(folder / "Trip");
        fs::create_directory(item.path());
        fs::create_directory_symlink(folder / "private", item.path() / "link");
        fs::create_directory(item.path() / "Day 1");
        writeFile(item.path() / "Day 1/a.jpg", "a");
        fs::permissions(item.path() / "Day 1", fs::perms(0500));
    }
    EXPECT_EQ(output("ls -A " + quoted(folder.path())), "private\n");
    EXPECT_EQ(fs::status(folder / "private").permissions(), fs::perms(0500));
}

TEST(UnfinishedItem, VanishesWithItsObjectWhereverItsFolderIsByThen)
{
    const TempFolder folder;
    fs::create_directory(folder / "in");
    {
        const UnfinishedItem item(folder / "in/a.jpg");
        writeFile(item.path(), "half");
        fs::rename(folder / "in", folder / "out");
    }
    EXPECT_TRUE(fs::is_empty(folder / "out"));
}
