#include "RenameJournal.h"

#include "programFolders.h"
#include "support.h"

#include <QScopeGuard>

namespace fs = std::filesystem;

TEST(RenameJournal, FinishesWhatAKilledProgramBeganAndOverwritesNothing)
{
    const std::pair<std::string, std::string> cases[] = {
        {"true", "a.jpg:picture a.xmp:sidecar "}, // not begun
        {"mv a.xmp b.xmp", "b.jpg:picture b.xmp:sidecar "},
        {"mv a.xmp b.xmp; echo stranger > b.jpg", "a.jpg:picture a.xmp:sidecar b.jpg:stranger "},
        {"mv a.xmp b.xmp; echo stranger | tee b.jpg > a.xmp",
            "a 1.xmp:sidecar a.jpg:picture a.xmp:stranger b.jpg:stranger "},
        {"mv a.xmp b.xmp; rm a.jpg; echo stranger > a.jpg", "a.jpg:stranger b.xmp:sidecar "},
    };
    for (const auto &[meanwhile, expected] : cases) {
        const TempFolder folder;
        writeFile(folder / "a.jpg", "picture");
        writeFile(folder / "a.xmp", "sidecar");
        EXPECT_TRUE(isKilledAtRename(0, folder.path(), [](const fs::path &folder) {
            RenameJournal().run({{folder / "a.xmp", folder / "b.xmp"}, {folder / "a.jpg", folder / "b.jpg"}});
        }));
        const std::string there = "cd " + quoted(folder.path()) + "; ";
        output(there + meanwhile);
        RenameJournal::finishLeftovers();
        EXPECT_EQ(output(there + "grep '' * | tr '\\n' ' '"), expected) << meanwhile;
        EXPECT_TRUE(fs::is_empty(programFolders::data() / "journals"));
    }
}

TEST(RenameJournal, TakesAllStepsOrNone)
{
    const TempFolder folder;
    for (const char *name : {"a.jpg", "a.xmp", "b.jpg"})
        writeFile(folder / name, name);
    const RenameJournal::Steps steps{
        {folder / "a.xmp", folder / "b.xmp"}, {folder / "a.jpg", folder / "b.jpg"}};
    EXPECT_THROW(RenameJournal().run(steps), fs::filesystem_error);
    EXPECT_EQ(output("ls " + quoted(folder.path())), "a.jpg\na.xmp\nb.jpg\n");
}

TEST(RenameJournal, DeletesNothingWhereALinkInAFoldersPlaceLeads)
{
    const TempFolder folder;
    for (const char *place : {"shared", "home"}) {
        fs::create_directories(folder / place / "2019");
        writeFile(folder / place / "2019/a.jpg", place);
    }
    writeFile(folder / "new.jpg", "new");
    const auto swap = [&](const RenameJournal::Step &) {
        fs::rename(folder / "shared", folder / "moved");
        fs::create_symlink("home", folder / "shared");
    };
    const RenameJournal::Steps steps{{folder / "new.jpg", folder / "b.jpg"}, {folder / "shared/2019", {}}};
    EXPECT_THROW(RenameJournal().run(steps, swap), fs::filesystem_error);
    RenameJournal::finishLeftovers();
    EXPECT_EQ(readFile(folder / "home/2019/a.jpg"), "home");
}

// As after a start by the administrator, whose folder that is then.
TEST(RenameJournal, RenamesAlsoWhereItCanKeepNoNote)
{
    const TempFolder folder, closed;
    const auto restore = qScopeGuard([data = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", data); });
    qputenv("XDG_DATA_HOME", closed.path().c_str());
    fs::permissions(folder.path(), fs::perms(0777));
    const AsUser user(AsUser::ordinary);
    for (const char *name : {"a.jpg", "a.xmp"})
        writeFile(folder / name, name);
    RenameJournal().run({{folder / "a.xmp", folder / "b.xmp"}, {folder / "a.jpg", folder / "b.jpg"}});
    EXPECT_EQ(output("ls " + quoted(folder.path())), "b.jpg\nb.xmp\n");
}

TEST(RenameJournal, TakesBackWhatItBeganOnceTheDiskIsThereAgain)
{
    const TempFolder folder;
    const fs::path card = folder / "card";
    fs::create_directory(card);
    writeFile(card / "a.jpg", "old");
    writeFile(card / ".vosk-1", "new");
    const auto takeOut = [&](const RenameJournal::Step &) { fs::rename(card, folder / "taken out"); };
    EXPECT_THROW(RenameJournal().run(
                     {{card / "a.jpg", card / ".vosk-2"}, {card / ".vosk-1", card / "a.jpg"}}, takeOut),
        fs::filesystem_error);

    fs::create_directory(card); // another one
    RenameJournal::finishLeftovers();
    fs::remove(card);
    fs::rename(folder / "taken out", card);
    RenameJournal::finishLeftovers();
    EXPECT_EQ(readFile(card / "a.jpg"), "old");
    EXPECT_TRUE(fs::is_empty(programFolders::data() / "journals"));
}
