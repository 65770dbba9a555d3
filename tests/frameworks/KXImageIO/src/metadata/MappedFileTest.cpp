#include "MappedFile.h"

#include "support.h"

using namespace KXImageIO;

TEST(MappedFileTest, readsZerosWhereTheFileWasCutMeanwhile)
{
    const TempFolder folder;
    constexpr size_t mebibyte = 1 << 20;
    writeFile(folder / "file", std::string(mebibyte, 'x'));
    const MappedFile file(folder / "file");
    std::filesystem::resize_file(folder / "file", mebibyte / 2);
    EXPECT_EQ(file.bytes().size(), mebibyte);
    EXPECT_EQ(file.bytes()[mebibyte / 2 - 1], 'x');
    EXPECT_EQ(file.bytes().back(), 0);
    EXPECT_EQ(file.bytes()[mebibyte / 2], 0);
}

TEST(MappedFileTest, refusesWhatHoldsNoBytes)
{
    const TempFolder folder;
    writeFile(folder / "empty", "");
    for (const std::filesystem::path &path : {folder / "empty", folder / "missing", folder.path()})
        EXPECT_THROW(MappedFile{path}, std::system_error) << path;
}
