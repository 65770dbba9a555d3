#include "FileReplacement.h"

#include "ExtendedAttributes.h"
#include "support.h"

#include <sys/wait.h>

namespace fs = std::filesystem;

TEST(FileReplacement, KeepsWhatBelongsToTheFile)
{
    TempFolder folder;
    writeFile(folder / "a.jpg", "old");
    ExtendedAttributes(folder / "a.jpg").setValue(AttributeNames::rating, 3.0);
    fs::permissions(folder / "a.jpg", fs::perms(0440));
    fs::create_symlink("a.jpg", folder / "link");
    {
        FileReplacement unfinished(folder / "a.jpg");
        unfinished.write("half");
    }
    FileReplacement version(folder / "link");
    version.write("new");
    version.replace();
    EXPECT_EQ(readFile(folder / "a.jpg"), "new");
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(folder / "a.jpg").permissions(), fs::perms(0440));
    EXPECT_EQ(ExtendedAttributes(folder / "a.jpg").value(AttributeNames::rating), 3.0);
    EXPECT_EQ(output("ls -A " + quoted(folder.path())), "a.jpg\nlink\n");
}

TEST(FileReplacement, LeavesNothingOnceAKilledProgramStartsAgain)
{
    const TempFolder folder;
    if (fork() == 0) {
        FileReplacement version(folder / "a.jpg");
        version.write("half");
        _exit(0);
    }
    wait(nullptr);
    EXPECT_FALSE(fs::is_empty(folder.path()));
    UnfinishedItem::removeLeftovers();
    EXPECT_TRUE(fs::is_empty(folder.path()));
}
