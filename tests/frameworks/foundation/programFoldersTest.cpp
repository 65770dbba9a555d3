/*
 * Checks that what is created below the data folder after makePrivate() gives no permissions to
 * group or others.
 */
#include "programFolders.h"

#include "support.h"

namespace fs = std::filesystem;

TEST(ProgramFolders, AreTheUsersAlone)
{
    programFolders::makePrivate();
    const fs::path folder = programFolders::data() / "made/later";
    fs::create_directories(folder);
    writeFile(folder / "file", "private");
    EXPECT_EQ(output("find " + quoted(programFolders::data() / "made") + " -perm /077"), "");
}
