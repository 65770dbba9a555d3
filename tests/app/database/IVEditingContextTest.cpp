#include "IVEditingContext.h"
#include "support.h"

#include <fstream>

namespace {

namespace fs = std::filesystem;

class IVEditingContextTest : public testing::Test {
protected:
    // Reopening writes what waits and reads it from the file.
    void reopen()
    {
        context.reset();
        context = std::make_unique<IVEditingContext>(file);
    }

    double dateOf(const fs::path &path)
    {
        const auto found = context->findWithPath(path);
        return found ? found->tmsCreate : 0;
    }

    std::string sql(const std::string &statement) const
    {
        return output("sqlite3 " + quoted(file) + " " + quoted(statement));
    }

    static auto names(const std::string &name)
    {
        return [name] { return std::unordered_set{name}; };
    }

    VolumeTable volumes;
    TempFolder folder;
    const fs::path file = folder / "data/thumbs.db";
    std::unique_ptr<IVEditingContext> context = std::make_unique<IVEditingContext>(file);
};

TEST_F(IVEditingContextTest, KeepsThumbnailsInTablesThatOthersCanRead)
{
    const fs::path picture = folder / "it's %s \xff.jpg"; // no text, no statement
    const DBThumbnail thumbnail{QByteArray("pix\0els", 7), "facts", 1234567890.123456789};
    context->save(picture, {"old", "", 1});
    context->save(picture, thumbnail);
    reopen();

    const auto found = context->findWithPath(picture);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->thumbnail, thumbnail.thumbnail);
    EXPECT_EQ(found->metadata, thumbnail.metadata);
    EXPECT_EQ(found->tmsCreate, thumbnail.tmsCreate);
    EXPECT_FALSE(context->findWithPath(folder / "other.jpg"));

    EXPECT_EQ(sql("pragma user_version"), "1\n");
    EXPECT_EQ(sql("select count(*) from Thumbnail join Volume on volumeid = Volume.pk"), "1\n");
    EXPECT_EQ(sql("select group_concat(name, ' ') from pragma_table_info('Thumbnail')"),
        "pk path name thumbnail metadata tmsCreate alias volumeid\n");
    EXPECT_EQ(sql("select group_concat(name, ' ') from pragma_table_info('Volume')"),
        "pk bsdName path volumeUUID\n");
}

TEST_F(IVEditingContextTest, ShowsOtherUsersNothing)
{
    context->save(folder / "1.jpg", {"x", "", 1});
    EXPECT_EQ(
        output("cd " + quoted(file.parent_path()) + " && stat -c %a thumbs.db thumbs.db-wal"), "600\n600\n");
}

TEST_F(IVEditingContextTest, FollowsFilesAndFolders)
{
    for (const char *name : {"a/1.jpg", "a/2.jpg", "a/b/3.jpg", "ab/4.jpg", "c/1.jpg"})
        context->save(folder / name, {"x", "", double(name[name[1] == '/' && name[2] == 'b' ? 4 : 2])});
    for (int told = 0; told < 2; ++told)
        context->moved(folder / "a/1.jpg", folder / "c/1.jpg"); // over another
    context->moved(folder / "a", folder / "\xc3\xa4");
    context->keepOnly(folder / "ab", names("5.jpg"));
    context->keepOnly(folder / "\xc3\xa4", names("2.jpg"));
    reopen();
    EXPECT_EQ(dateOf(folder / "c/1.jpg"), '1');
    EXPECT_EQ(dateOf(folder / "\xc3\xa4/2.jpg"), '2');
    EXPECT_EQ(dateOf(folder / "\xc3\xa4/b/3.jpg"), '3');
    EXPECT_EQ(sql("select count(*) from Thumbnail"), "3\n");
}

TEST_F(IVEditingContextTest, BeginsAnewWhenTheFileIsOfNoUse)
{
    context->save(folder / "1.jpg", {"x", "", 1});
    context.reset();
    writeFile(file, "no database, but as long as the head of one would be" + std::string(999, ' '));
    context = std::make_unique<IVEditingContext>(file);
    EXPECT_EQ(dateOf(folder / "1.jpg"), 0);
    context->save(folder / "2.jpg", {"x", "", 2});
    reopen();
    EXPECT_EQ(dateOf(folder / "2.jpg"), 2);
}

TEST_F(IVEditingContextTest, MakesRoomWithWhatNobodyHasSeenForLongest)
{
    constexpr int64_t limit = 800'000;
    const auto browse = [&](const std::string &name, int count = 36) {
        context.reset();
        context = std::make_unique<IVEditingContext>(file, limit);
        int known = 0;
        for (int i = 0; i < count; ++i) {
            const fs::path picture = folder / name / std::to_string(i);
            known += dateOf(picture) > 0;
            context->save(picture, {QByteArray(9000, 'x'), "", 1});
        }
        context.reset();
        EXPECT_LT(fs::file_size(file), limit * 11 / 10) << name;
        return known;
    };
    browse("a");
    browse("b");
    EXPECT_EQ(browse("a"), 36);
    browse("c");
    EXPECT_EQ(browse("a"), 36);
    EXPECT_LT(browse("b"), 20);
    browse("larger than all", 200);

    // On a disk that has less room than before.
    context = std::make_unique<IVEditingContext>(file, limit / 2);
    context->save(folder / "1.jpg", {"x", "", 1});
    context.reset();
    EXPECT_LT(fs::file_size(file), limit * 6 / 10);
}

TEST_F(IVEditingContextTest, NoticesDamageWhileItRuns)
{
    for (int i = 0; i < 100; ++i)
        context->save(folder / std::to_string(i), {QByteArray(5000, 'x'), "", 1});
    context.reset();
    {
        std::fstream bytes(file, std::ios::in | std::ios::out | std::ios::binary);
        bytes.seekp(5 * 4096);
        bytes << std::string(fs::file_size(file) - 5 * 4096, '\xff');
    }
    context = std::make_unique<IVEditingContext>(file);
    for (int i = 0; i < 100; ++i)
        context->findWithPath(folder / std::to_string(i));
    reopen();
    EXPECT_EQ(sql("pragma integrity_check"), "ok\n");
}

TEST_F(IVEditingContextTest, GoesOnWithoutAFile)
{
    context.reset();
    fs::remove_all(file.parent_path());
    writeFile(file.parent_path(), "a file where the folder should be");
    reopen();
    context->save(folder / "1.jpg", {"x", "", 1});
    EXPECT_FALSE(context->findWithPath(folder / "1.jpg"));
}

TEST_F(IVEditingContextTest, LeavesAFileOfANewerVersionAsItIs)
{
    sql("pragma user_version = 2; drop table Thumbnail; drop table Folder");
    reopen();
    EXPECT_FALSE(context->findWithPath(folder / "1.jpg"));
    EXPECT_EQ(sql("pragma user_version; select count(*) from sqlite_schema"), "2\n1\n");
}

TEST_F(IVEditingContextTest, KnowsADiskWhereverItIsMounted)
{
    const std::string image = folder / "image";
    output("truncate -s 8M " + image + " && mkfs.vfat " + image);
    const auto mount = [&](const fs::path &place) {
        fs::create_directory(place);
        return mountDisk(image, place) && waitFor([&] { return volumes.volumeOf(place)->path == place; });
    };
    if (!mount(folder / "here"))
        GTEST_SKIP() << "no disk can be mounted here";
    context->save(folder / "here/1.jpg", {"x", "", 1});
    context->save(folder / "here/DCIM/2.jpg", {"x", "", 2});
    context.reset();
    output("fusermount -u " + (folder / "here").string());

    ASSERT_TRUE(mount(folder / "there"));
    context = std::make_unique<IVEditingContext>(file);
    EXPECT_EQ(dateOf(folder / "there/1.jpg"), 1);
    EXPECT_EQ(dateOf(folder / "there/DCIM/2.jpg"), 2);
    EXPECT_EQ(dateOf(folder / "here/1.jpg"), 0);
    output("fusermount -u " + (folder / "there").string());
}

} // namespace
