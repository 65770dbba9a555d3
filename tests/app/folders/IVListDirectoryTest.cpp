#include "IVListDirectory.h"

#include "FoldersTest.h"

#include <gmock/gmock.h>

using testing::UnorderedElementsAre;

namespace {

struct Album : IVListDirectory {
    explicit Album(IVDirectoryRoot &root)
        : IVListDirectory(root)
    {
    }
    std::filesystem::path path() const override { return "/Devices/an album"; }
    QString name() const override { return "An Album"; }
    using IVListDirectory::setFiles;
};

struct Shelf : IVSpecialDirectory {
    using IVSpecialDirectory::IVSpecialDirectory;
    using IVSpecialDirectory::setDirectories;
};

using IVListDirectoryTest = FoldersTest;

} // namespace

TEST_F(IVListDirectoryTest, ShowsTheFilesOfItsListAndPrunesNoThumbnails)
{
    makeFiles({"a/1.jpg", "b/2.jpg", "b/3.jpg"});
    QObject::connect(&root, &IVDirectoryRoot::scanEnded, &root, [] { ADD_FAILURE(); });
    const auto album = std::make_shared<Album>(root);
    const auto scan = album->scan();

    album->setFiles({folder / "a/1.jpg", folder / "b/2.jpg", folder / "missing.jpg"}, false);
    ASSERT_TRUE(waitFor([&] { return album->images().size() == 2; }));
    EXPECT_EQ(album->state(), FolderState::Reading);
    const ImageList before = album->images();

    album->setFiles({folder / "b/2.jpg", folder / "b/3.jpg"});
    ASSERT_TRUE(waitFor([&] { return album->state() == FolderState::Complete; }));
    EXPECT_THAT(names(album->images()), UnorderedElementsAre("2.jpg", "3.jpg"));
    EXPECT_TRUE(album->images().contains(before[1]));
}

TEST_F(IVListDirectoryTest, IsFoundByItsPseudoPath)
{
    const auto shelf = std::make_shared<Shelf>(root, "/Devices", "Devices");
    const auto album = std::make_shared<Album>(root);
    shelf->setDirectories({album});
    root.addHeading(shelf);

    EXPECT_EQ(root.directories().first(), shelf);
    EXPECT_EQ(root.directoryAtPath("/Devices/an album"), album);
    EXPECT_FALSE(root.directoryAtPath("/Devices/another"));
}
