#include "Trash.h"

#include "AppleDouble.h"
#include "FileTransfer.h"
#include "ProgramUpToImages.h"
#include "programFolders.h"
#include "support.h"

#include <unistd.h>

#include <QScopeGuard>

namespace fs = std::filesystem;

namespace {

fs::path homeTrash()
{
    return fs::path(getenv("XDG_DATA_HOME")) / "Trash";
}

size_t countIn(const fs::path &folder)
{
    return size_t(std::distance(fs::directory_iterator(folder), {}));
}

class TrashTest : public testing::Test, protected ProgramUpToImages {
protected:
    std::vector<FileTransfer::Trashed> items;
};

} // namespace

TEST_F(TrashTest, KeepsWhatBelongsToAFileAndWhereItWas)
{
    const TempFolder folder;
    fs::remove_all(homeTrash());
    const fs::path file = folder / "süß 1%.jpg";
    for (const char *content : {"one", "two"}) {
        writeFile(file, content);
        writeFile(AppleDouble::pathFor(file), content);
        writeFile(folder / "süß 1%.xmp", content);
        const KXFSRef ref = KXFSRef::fsRefForPath(file);
        const fs::path trashed = items.emplace_back(FileTransfer().trash(file)).group.item;
        EXPECT_EQ(ref.path(), trashed);
        EXPECT_EQ(readFile(trashed), content);
        EXPECT_EQ(readFile(AppleDouble::pathFor(trashed)), content);
        EXPECT_TRUE(fs::is_empty(folder.path()));
    }
    EXPECT_THAT(readFile(homeTrash() / "info/süß 1%.jpg.trashinfo"),
        testing::MatchesRegex("\\[Trash Info\\]\nPath=" + folder.path().string()
            + "/s%C3%BC%C3%9F%201%25\\.jpg\nDeletionDate=....-..-..T..:..:..\n"));
    EXPECT_EQ(countIn(homeTrash() / "info"), 6U);

    // The second one first, so that the first needs another name.
    FileTransfer().restore(items[1]);
    EXPECT_EQ(readFile(file), "two");
    EXPECT_EQ(readFile(folder / "süß 1%.xmp"), "two");
    EXPECT_EQ(countIn(homeTrash() / "info"), 3U);
    FileTransfer().restore(items[0]);
    EXPECT_EQ(readFile(AppleDouble::pathFor(folder / "süß 1% 1.jpg")), "one");
    EXPECT_EQ(countIn(homeTrash() / "info"), 0U);
}

TEST_F(TrashTest, StaysOnItsVolume)
{
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    fs::create_directory(card / "DCIM");
    writeFile(card / "DCIM/a.jpg", "a");
    const fs::path trashed = items.emplace_back(FileTransfer().trash(card / "DCIM/a.jpg")).group.item;
    const fs::path trash = card / (".Trash-" + std::to_string(getuid()));
    EXPECT_EQ(trashed, trash / "files/a.jpg");
    EXPECT_THAT(readFile(trash / "info/a.jpg.trashinfo"), testing::HasSubstr("Path=DCIM/a.jpg\n"));
    FileTransfer().restore(items[0]);
    EXPECT_EQ(readFile(card / "DCIM/a.jpg"), "a");
}

// Nobody would find it anywhere else. The film fits there only once.
TEST_F(TrashTest, IsThatOfTheHomeForItsSubvolumes)
{
    const BtrfsDisk disk;
    if (!disk.isMounted())
        GTEST_SKIP() << "This machine can't mount a btrfs.";
    output("btrfs subvolume create " + quoted(disk / "photos"));
    EXPECT_TRUE(waitFor([&] { return VolumeTable::shared().volumeOf(disk / "photos")->type == "btrfs"; }));
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    const auto restoreHome = qScopeGuard([&] { qputenv("XDG_DATA_HOME", data); });
    qputenv("XDG_DATA_HOME", QByteArray::fromStdString(disk / "home"));

    const fs::path film = disk / "photos/a.mov";
    output("head -c 120M /dev/zero > " + quoted(film));
    const auto trashed = FileTransfer().trash(film);
    EXPECT_EQ(trashed.group.item, disk / "home/Trash/files/a.mov");
    EXPECT_THAT(readFile(disk / "home/Trash/info/a.mov.trashinfo"),
        testing::HasSubstr("Path=" + film.string() + '\n'));
    FileTransfer().restore(trashed);
    EXPECT_EQ(fs::file_size(film), 120 << 20);
}

TEST_F(TrashTest, ForgetsWhatAnybodyHasTakenOut)
{
    const TempFolder folder;
    fs::remove_all(homeTrash());
    for (const char *name : {"a.jpg", "b.jpg"}) {
        writeFile(folder / name, name);
        items.push_back(FileTransfer().trash(folder / name));
    }
    FileTransfer().move(items[0].group.item, folder / "elsewhere.jpg");
    EXPECT_EQ(countIn(homeTrash() / "info"), 1U);
    fs::rename(items[1].group.item, folder / "b.jpg"); // as the file manager restores
    EXPECT_EQ(FileTransfer().restore(items[1]), folder / "b.jpg");
    EXPECT_EQ(countIn(folder.path()), 2U);
}

TEST_F(TrashTest, BringsBackNoStranger)
{
    const TempFolder folder;
    writeFile(folder / "a.jpg", "mine");
    const auto trashed = FileTransfer().trash(folder / "a.jpg");
    fs::remove(trashed.group.item);
    writeFile(trashed.group.item, "a stranger");
    EXPECT_THROW(FileTransfer().restore(trashed), fs::filesystem_error);
    EXPECT_TRUE(fs::is_empty(folder.path()));
}

TEST_F(TrashTest, ForgetsWhatAKilledProgramDidNotBringOrHasTakenOut)
{
    const TempFolder folder;
    fs::remove_all(homeTrash());
    fs::create_directories(homeTrash() / "info");
    writeFile(homeTrash() / "info/b.jpg.trashinfo", "another program is about to bring it");
    bool isKilled = true;
    for (int renames = 0; isKilled; ++renames) {
        for (const char *name : {"a.jpg", "a.xmp"})
            writeFile(folder / name, "a");
        isKilled = isKilledAtRename(renames, folder.path(), [](const fs::path &folder) {
            const ProgramUpToImages program;
            FileTransfer().restore(FileTransfer().trash(folder / "a.jpg"));
        });
        RenameJournal::finishLeftovers();
        Trash::forgetLeftovers();
        EXPECT_EQ(countIn(homeTrash() / "info"), countIn(homeTrash() / "files") + 1) << renames;
        EXPECT_TRUE(fs::is_empty(programFolders::data() / "trashed")) << renames;
    }
}

TEST_F(TrashTest, IsNothingThatAnotherUserHasPrepared)
{
    // Each run has a user of its own, since all runs share the volume.
    if (getuid() != AsUser::root)
        GTEST_SKIP() << "Only root can be two users.";
    const uid_t victim = 100'000 + getpid();
    const fs::path trash = "/dev/shm/.Trash-" + std::to_string(victim);
    const TempFolder folder("/dev/shm");
    fs::permissions(folder.path(), fs::perms::all);
    const auto restore = qScopeGuard([data = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", data); });
    qputenv("XDG_DATA_HOME", "/tmp"); // since the test's own home is closed to the victim
    const auto isRefused = [&] {
        const auto hasTrash = [&] {
            const AsUser user(victim);
            return FileTransfer().hasTrash(folder.path());
        };
        const bool isRefused = !hasTrash();
        fs::remove_all(trash);
        return isRefused;
    };
    EXPECT_FALSE(isRefused());
    fs::create_symlink(folder.path(), trash);
    EXPECT_TRUE(isRefused());
    fs::create_directory(trash);
    fs::permissions(trash, fs::perms::all);
    EXPECT_TRUE(isRefused());
}

// On a disk that many write to, they may put there what the user shares with them.
TEST_F(TrashTest, IsForNobodyElse)
{
    const TempFolder folder;
    const Trash before(folder.path());
    const fs::path folders[] = {homeTrash(), homeTrash() / "files", homeTrash() / "info"};
    for (const fs::path &own : folders)
        fs::permissions(own, fs::perms::all);
    const Trash trash(folder.path());
    for (const fs::path &own : folders)
        EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_all) << own;
}

TEST_F(TrashTest, TakesNothingToAFolderThatAnotherUserPutsInItsPlace)
{
    if (getuid() != AsUser::root)
        GTEST_SKIP() << "Only root can be two users.";
    const uid_t victim = 200'000 + getpid();
    const fs::path trash = "/dev/shm/.Trash-" + std::to_string(victim);
    const TempFolder folder("/dev/shm");
    const TempFolder stranger("/dev/shm");
    for (const fs::path &open : {folder.path(), stranger.path(), stranger / "files", stranger / "info"}) {
        fs::create_directory(open);
        fs::permissions(open, fs::perms::all);
    }
    const auto restore = qScopeGuard([data = qgetenv("XDG_DATA_HOME")] { qputenv("XDG_DATA_HOME", data); });
    qputenv("XDG_DATA_HOME", "/tmp"); // since the test's own home is closed to the victim
    {
        const AsUser user(victim);
        FileTransfer transfer;
        ASSERT_TRUE(transfer.hasTrash(folder.path()));
        writeFile(folder / "a.jpg", "private");
        fs::rename(trash, folder / "trash");
        fs::create_symlink(stranger.path(), trash);
        EXPECT_THROW(transfer.trash(folder / "a.jpg"), fs::filesystem_error);
    }
    fs::remove(trash);
    EXPECT_TRUE(fs::exists(folder / "a.jpg"));
    EXPECT_TRUE(fs::is_empty(stranger / "files"));
}
