#include "IVQuvLibraries.h"

#include "../folders/FoldersTest.h"
#include "IVQuvNode.h"
#include "PropertyList.h"
#include "SQLiteDatabase.h"

#include <numeric>

#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

class LibrariesTest : public FoldersTest {
protected:
    SQLiteDatabase makeDatabase(const std::string &name, const QString &statements) const
    {
        fs::create_directories((folder / name).parent_path());
        SQLiteDatabase database(folder / name);
        database.execute("PRAGMA journal_mode = WAL"); // all stays in the log while it is open
        for (const QString &statement : statements.split(';'))
            database.execute(qPrintable(statement));
        return database;
    }

    // "name(files)[albums]", with the files that exist.
    std::string described(const LibraryAlbum &album) const
    {
        std::string text = album.name.toStdString() + "(";
        for (const fs::path file : album.files)
            text += fs::exists(file) ? file.lexically_relative(folder.path()).native() + " " : "";
        text += ")";
        for (const LibraryAlbum &child : album.albums)
            text += "[" + described(child) + "]";
        return text;
    }

    std::string read(const std::string &chosen) const
    {
        return described(PhotoLibrary::at(folder / chosen).at(0).read());
    }

    void makeAlbumData() const
    {
        makeFiles({"Old/Masters/a.jpg", "Else/b.jpg"});
        const auto album = [](int id, const char *name, const char *type, int parent,
                               const QVariantList &keys) {
            return QVariantMap{{"AlbumId", id}, {"AlbumName", name}, {"Album Type", type}, {"Parent", parent},
                {"KeyList", keys}};
        };
        QByteArray xml = PropertyList::toXml(QVariantMap{{"Archive Path", "/Users/x/Was"},
            {"Master Image List",
                QVariantMap{
                    {"1",
                        QVariantMap{{"OriginalPath", "/Users/x/Was/Masters/a.jpg"}, {"ImagePath", "/p.jpg"}}},
                    {"2", QVariantMap{{"ImagePath", "/Users/x/Else/b.jpg"}}}}},
            {"List of Rolls",
                QVariantList{
                    QVariantMap{{"RollID", 1}, {"RollName", "Roll"}, {"KeyList", QVariantList{"2"}}}}},
            {"List of Albums",
                QVariantList{album(1, "Hen", "Folder", 2, {"1", "9"}), album(2, "Egg", "Regular", 1, {}),
                    album(3, "Flagged", "Flagged", 0, {"1"})}}});
        writeFile(folder / "Old/AlbumData.xml", xml.replace("Hen", QByteArray("H\0en", 4)).toStdString());
    }
};

TEST_F(LibrariesTest, AMovedCatalogIsReadWithItsLogAndLeftAlone)
{
    makeFiles({"Moved/2013/a.jpg", "Trip/b.jpg"});
    const auto open = makeDatabase("Cat/My.lrcat",
        "CREATE TABLE AgLibraryRootFolder(id_local, absolutePath, relativePathFromCatalog);"
        "INSERT INTO AgLibraryRootFolder VALUES (1, '/Users/x/P/', '../Moved/'), (2, 'C:/Photos/Trip/', "
        "NULL);"
        "CREATE TABLE AgLibraryFolder(id_local, rootFolder, pathFromRoot);"
        "INSERT INTO AgLibraryFolder VALUES (3, 1, '2013/'), (4, 2, '');"
        "CREATE TABLE AgLibraryFile(id_local, folder, baseName, extension);"
        "INSERT INTO AgLibraryFile VALUES (5, 3, 'a', 'jpg'), (6, 4, 'b', 'jpg');"
        "CREATE TABLE Adobe_images(id_local, rootFile); INSERT INTO Adobe_images VALUES (7, 5), (8, 6), (9, "
        "6);"
        "CREATE TABLE AgLibraryCollection(id_local, name, parent, creationId, systemOnly);"
        "INSERT INTO AgLibraryCollection VALUES (10, 'Set', NULL, 'com.adobe.ag.library.group', 0.0),"
        " (11, 'Best', 10, 'com.adobe.ag.library.collection', 0.0),"
        " (12, 'quick', NULL, 'com.adobe.ag.library.collection', 1.0);"
        "CREATE TABLE AgLibraryCollectionImage(collection, image);"
        "INSERT INTO AgLibraryCollectionImage VALUES (11, 8), (11, 9)");
    EXPECT_THAT([&] { read("Cat"); },
        testing::ThrowsMessage<std::exception>(testing::HasSubstr("My Previews.lrdata")));

    fs::create_directory(folder / "Cat/My Previews.lrdata");
    const std::string listing = "cd " + quoted(folder / "Cat") + " && ls -lA --full-time";
    const std::string before = output(listing);
    EXPECT_EQ(read("Cat"), "My(Moved/2013/a.jpg Trip/b.jpg )[Set()[Best(Trip/b.jpg )]]");
    EXPECT_EQ(output(listing), before);
}

TEST_F(LibrariesTest, PhotosLeavesOutWhatIsTrashedOrHidden)
{
    makeFiles({"P.photoslibrary/originals/A/a.jpg", "P.photoslibrary/originals/A/t.jpg", "Out/r.jpg",
        "P.photoslibrary/resources/cloudsharing/data/S/s.jpg", "P.photoslibrary/database/photos.db"});
    makeDatabase("P.photoslibrary/database/Photos.sqlite",
        "CREATE TABLE Z_PRIMARYKEY(Z_ENT, Z_NAME); INSERT INTO Z_PRIMARYKEY VALUES (3, 'Asset'), (28, "
        "'Album');"
        "CREATE TABLE ZASSET(Z_PK, ZDIRECTORY, ZFILENAME, ZSAVEDASSETTYPE, ZTRASHEDSTATE, ZHIDDEN);"
        "INSERT INTO ZASSET VALUES (1, 'A', 'a.jpg', 3, 0, 0), (2, '/Users/x/Out', 'r.jpg', 10, 0, 0),"
        " (3, 'A', 't.jpg', 3, 1, 0), (4, 'A', 't.jpg', 3, 0, 1), (5, 'S', 's.jpg', 4, 0, 0);"
        "CREATE TABLE ZGENERICALBUM(Z_PK, ZTITLE, ZPARENTFOLDER, ZTRASHEDSTATE, ZKIND, Z_FOK_PARENTFOLDER);"
        "INSERT INTO ZGENERICALBUM VALUES (1, NULL, NULL, 0, 3999, 0), (2, 'a/b', 1, 0, 2, 1), (3, 'x', 1, "
        "1, 2, 2);"
        "CREATE TABLE Z_28ASSETS(Z_28ALBUMS, Z_3ASSETS); INSERT INTO Z_28ASSETS VALUES (2, 2), (2, 3)");
    const std::string shared = "cloudsharing/data/S/s.jpg ";
    EXPECT_EQ(read("P.photoslibrary"),
        "P(Out/r.jpg P.photoslibrary/originals/A/a.jpg P.photoslibrary/resources/" + shared
            + ")[a/b(Out/r.jpg )]");
    run("cd P.photoslibrary && mkdir scopes && mv resources/cloudsharing scopes"); // as later versions have
                                                                                   // it
    EXPECT_EQ(read("P.photoslibrary"),
        "P(Out/r.jpg P.photoslibrary/originals/A/a.jpg P.photoslibrary/scopes/" + shared
            + ")[a/b(Out/r.jpg )]");

    fs::resize_file(folder / "P.photoslibrary/database/Photos.sqlite", 5000);
    EXPECT_ANY_THROW(read("P.photoslibrary"));
}

TEST_F(LibrariesTest, ACycleOfAlbumsDoesNoHarmAndACutListIsRefused)
{
    makeAlbumData();
    EXPECT_EQ(read("Old"),
        "Old(Else/b.jpg Old/Masters/a.jpg )[Events()[Roll(Else/b.jpg )]][Hen(Old/Masters/a.jpg )[Egg()]]");
    fs::resize_file(folder / "Old/AlbumData.xml", 700);
    EXPECT_ANY_THROW(read("Old"));
}

// What SQLite deletes once it has played back a journal that ends in this name.
std::string journalNaming(const fs::path &file)
{
    const std::string magic = "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";
    const auto number = [](size_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    const std::string &name = file.native();
    const size_t sum = std::accumulate(name.begin(), name.end(), size_t(0));
    std::string journal = magic + number(0) + number(0) + number(2) + number(512) + number(4096);
    journal.resize(512);
    return journal + number(0x40000000 / 4096 + 1) + name + number(name.size()) + number(sum) + magic;
}

TEST_F(LibrariesTest, AStrangersCatalogDeletesNothingAndAnswersWithinBounds)
{
    fs::create_directories(folder / "Cat/My Previews.lrdata");
    const auto readCatalog = [this](const QString &statements) {
        fs::remove(folder / "Cat/My.lrcat");
        makeDatabase("Cat/My.lrcat", statements);
        return PhotoLibrary::at(folder / "Cat").at(0).read().files.size();
    };
    const fs::path key = folder / "key";
    writeFile(key, "private");
    writeFile(folder / "Cat/My.lrcat-journal", journalNaming(key));
    EXPECT_EQ(readCatalog("CREATE TABLE Adobe_imageFiles(id_local, absolutePath)"), 0);
    EXPECT_TRUE(fs::exists(key));
    fs::remove(folder / "Cat/My.lrcat-journal");

    // A path of 2,000 folders, each of which may lie in many places.
    EXPECT_EQ(
        readCatalog("CREATE TABLE Adobe_imageFiles(id_local, absolutePath);"
                    "INSERT INTO Adobe_imageFiles VALUES (1, replace(hex(zeroblob(2000)), '00', '/a'))"),
        1);
    // Real libraries have tables of modules that are nowhere else.
    EXPECT_EQ(readCatalog("CREATE TABLE Adobe_imageFiles(id_local, absolutePath);"
                          "INSERT INTO Adobe_imageFiles VALUES (1, '/a.jpg'); PRAGMA writable_schema = ON;"
                          "INSERT INTO sqlite_master VALUES ('table', 'RidList', 'RidList', 0, "
                          "'CREATE VIRTUAL TABLE RidList USING OwnModule')"),
        1);
    // What is computed, or stands once for all rows, may have no end.
    EXPECT_ANY_THROW(
        readCatalog("CREATE VIEW Adobe_imageFiles AS SELECT 1 AS id_local, '/a.jpg' AS absolutePath"));
    EXPECT_ANY_THROW(
        readCatalog("CREATE TABLE Adobe_imageFiles(id_local, absolutePath AS (id_local || '.jpg'))"));
    EXPECT_ANY_THROW(readCatalog(
        "CREATE TABLE Adobe_imageFiles(id_local, absolutePath DEFAULT '" + QString(5000, 'a') + "')"));

    mkfifo((folder / "AlbumData.xml").c_str(), 0600);
    EXPECT_ANY_THROW(PhotoLibrary::withDataFile(folder / "AlbumData.xml")->read());
}

TEST(AlbumTree, HasNoPathThatNoFileCanHave)
{
    const LibraryCatalog catalog{.pictures = {{"1", '/' + std::string(PATH_MAX, 'a')}, {"2", "/a.jpg"}},
        .albums = {{"all", {}, "All"}},
        .members = {{"all", "1"}, {"all", "2"}}};
    const LibraryAlbum top = albumTree(catalog);
    EXPECT_EQ(top.files, std::vector<std::string>{"/a.jpg"});
    EXPECT_EQ(top.albums.at(0).files, top.files);
}

TEST_F(LibrariesTest, AStrangersCatalogNamesNoPrivateFiles)
{
    constexpr uid_t stranger = 12345;
    const fs::path home = getenv("HOME"), catalog = folder / "My.lrcat";
    makeFiles({"My Previews.lrdata/x", "a.jpg"});
    writeFile(home / "private.jpg", "private");
    fs::create_symlink(home, folder / "elsewhere");
    const auto row = [](int number, const fs::path &file) {
        return QString(";INSERT INTO Adobe_imageFiles VALUES (%1, '%2')").arg(number).arg(file.c_str());
    };
    makeDatabase("My.lrcat",
        "CREATE TABLE Adobe_imageFiles(id_local, absolutePath)" + row(1, folder / "a.jpg")
            + row(2, home / "private.jpg") + row(3, folder / "elsewhere/private.jpg"));
    const auto numberOfPictures = [&] { return PhotoLibrary::at(catalog).at(0).read().files.size(); };
    EXPECT_EQ(numberOfPictures(), 3);
    const bool isTheirs = chown(catalog.c_str(), stranger, gid_t(-1)) == 0;
    EXPECT_EQ(numberOfPictures(), isTheirs ? 1 : 3);
    fs::remove(home / "private.jpg");
}

TEST_F(LibrariesTest, TellsWhatIsMissingAndWhyNothingCanBeRead)
{
    makeAlbumData();
    fs::remove(folder / "Else/b.jpg");
    makeDatabase("New.photoslibrary/database/photos.db", "CREATE TABLE Unknown(a)");
    const auto scanned = [&](const char *name, FolderState end) {
        const auto row =
            std::make_shared<LibraryDirectory>(root, "/QuvLibraries", PhotoLibrary::at(folder / name).at(0));
        const auto scan = row->scan();
        EXPECT_TRUE(waitFor([&] { return row->state() == end; }));
        return std::pair(row->missingFiles(), row->failure().toStdString());
    };
    EXPECT_EQ(scanned("Old", FolderState::Complete), std::pair(1, std::string()));
    const auto [missing, failure] = scanned("New.photoslibrary", FolderState::Unreadable);
    EXPECT_EQ(missing, 0);
    EXPECT_THAT(failure, testing::StartsWith("Its list of pictures"));
}

TEST_F(LibrariesTest, ConnectingAndDisconnectingOutliveARestart)
{
    makeAlbumData();
    const auto heading = IVQuvLibraries::libraries(root);
    const auto rowsAfterRestart = [&] { return std::make_shared<IVQuvLibraries>(root)->directories(); };
    const auto connect = [&] {
        heading->addCustomLibrary(folder / "Old", nullptr);
        return waitFor([&] { return heading->directories().size() == 1; });
    };
    ASSERT_TRUE(connect());

    const auto restored = rowsAfterRestart().value(0);
    ASSERT_TRUE(restored);
    const auto scan = restored->scan();
    ASSERT_TRUE(waitFor([&] { return restored->state() == FolderState::Complete; }));
    EXPECT_EQ(restored->images().size(), 2);
    EXPECT_TRUE(std::ranges::none_of(restored->images(), &IVImage::isMovable));

    heading->removeCustomLibrary(static_cast<LibraryDirectory &>(*heading->directories().first()));
    EXPECT_TRUE(heading->directories().isEmpty());
    EXPECT_TRUE(rowsAfterRestart().isEmpty());
    ASSERT_TRUE(connect());
    EXPECT_EQ(rowsAfterRestart().size(), 1);
}

} // namespace
