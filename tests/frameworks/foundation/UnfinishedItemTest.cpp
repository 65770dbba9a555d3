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
