#include "Trash.h"

#include "AppleDouble.h"
#include "KXFSRef.h"
#include "support.h"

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

} // namespace

TEST(Trash, KeepsWhatBelongsToAFileAndWhereItWas)
{
    const TempFolder folder;
    const fs::path file = folder / "süß 1%.jpg";
    for (const char *content : {"one", "two"}) {
        writeFile(file, content);
        writeFile(AppleDouble::pathFor(file), content);
        writeFile(folder / "süß 1%.xmp", content);
        const KXFSRef ref = KXFSRef::fsRefForPath(file);
        const fs::path trashed = Trash::moveToTrash(file);
        EXPECT_EQ(ref.path(), trashed);
        EXPECT_EQ(readFile(trashed), content);
        EXPECT_EQ(readFile(AppleDouble::pathFor(trashed)), content);
        EXPECT_TRUE(fs::is_empty(folder.path()));
    }
    EXPECT_THAT(readFile(homeTrash() / "info/süß 1%.jpg.trashinfo"),
        testing::MatchesRegex("\\[Trash Info\\]\nPath=" + folder.path().string()
            + "/s%C3%BC%C3%9F%201%25\\.jpg\nDeletionDate=....-..-..T..:..:..\n"));
    EXPECT_EQ(countIn(homeTrash() / "info"), 6U);

    // The second one first, so that the first has to stay.
    Trash::restore(homeTrash() / "files/süß 1%.2.jpg", file);
    EXPECT_THROW(Trash::restore(homeTrash() / "files/süß 1%.jpg", file), fs::filesystem_error);
    EXPECT_EQ(readFile(file), "two");
    EXPECT_EQ(readFile(folder / "süß 1%.xmp"), "two");
    EXPECT_EQ(countIn(homeTrash() / "info"), 3U);
    Trash::restore(homeTrash() / "files/süß 1%.jpg", folder / "b.jpg");
    EXPECT_EQ(readFile(AppleDouble::pathFor(folder / "b.jpg")), "one");
    EXPECT_EQ(countIn(homeTrash() / "info"), 0U);
}

TEST(Trash, StaysOnItsVolume)
{
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    fs::create_directory(card / "DCIM");
    writeFile(card / "DCIM/a.jpg", "a");
    const fs::path trashed = Trash::moveToTrash(card / "DCIM/a.jpg");
    const fs::path trash = card / (".Trash-" + std::to_string(getuid()));
    EXPECT_EQ(trashed, trash / "files/a.jpg");
    EXPECT_THAT(readFile(trash / "info/a.jpg.trashinfo"), testing::HasSubstr("Path=DCIM/a.jpg\n"));
    Trash::restore(trashed, card / "DCIM/a.jpg");
    EXPECT_EQ(readFile(card / "DCIM/a.jpg"), "a");
}
