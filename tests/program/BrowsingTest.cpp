#include "ProgramTest.h"

#include <csignal>

namespace fs = std::filesystem;

namespace {

class BrowsingTest : public ProgramTest {
protected:
    BrowsingTest()
    {
        makePhoto("apple.jpg");
        makePhoto("pear.jpg", "gold");
        fs::create_directory(photos / "Trip");
    }
};

} // namespace

TEST_F(BrowsingTest, OpensPicturesAndHandsLaterStartsToTheFirst)
{
    start(photos, "Pictures");
    type("pear");
    expectWindow("Pictures - (pear.jpg)");
    press("Return");
    expectWindow("pear.jpg");
    press("Left");
    expectWindow("apple.jpg");
    output("timeout 30 " VOSK_PROGRAM " " + quoted(photos / "pear.jpg"));
    expectWindow("pear.jpg");
    press("Escape");
    EXPECT_EQ(quit(), 0);
}

TEST_F(BrowsingTest, ComesBackToTheLastFolder)
{
    start(photos / "Trip", "Trip");
    EXPECT_EQ(quit(), 0);
    start("", "Trip");
    kill(SIGKILL);
    wait();
    start("", "Trip");
    kill(SIGTERM);
    EXPECT_EQ(wait(), 0);
}

// What is seen at once is written at once or at the end, and never to the pixels.
TEST_F(BrowsingTest, KeepsEditsWhenItQuitsAtOnce)
{
    const std::string photo = quoted(photos / "apple.jpg");
    const std::string pixels = output("sha256sum " + photo);
    const auto attributes = [&] { return output("getfattr -d -m - " + photo); };
    start(photos, "Pictures");
    type("apple");
    expectWindow("Pictures - (apple.jpg)");
    press("ctrl+r alt+4");
    EXPECT_EQ(quit(), 0);
    const std::string edited = attributes();
    EXPECT_THAT(edited, testing::HasSubstr("ating"));

    start("", "Pictures");
    type("apple");
    expectWindow("Pictures - (apple.jpg)");
    press("ctrl+l alt+0");
    EXPECT_EQ(quit(), 0);
    EXPECT_NE(attributes(), edited);
    EXPECT_EQ(output("sha256sum " + photo), pixels);
}

TEST_F(BrowsingTest, CopiesAndTrashesFilesAndBringsThemBack)
{
    const auto names = [&] { return output("ls " + quoted(photos)); };
    const auto becomes = [&](const std::string &expected) {
        EXPECT_TRUE(comesTrue([&] { return names() == expected; })) << names();
    };
    start(photos, "Pictures");
    type("pear");
    expectWindow("Pictures - (pear.jpg)");
    const std::string pear = readFile(photos / "pear.jpg");
    press("ctrl+c ctrl+v");
    becomes("Trip\napple.jpg\npear 1.jpg\npear.jpg\n");
    EXPECT_EQ(readFile(photos / "pear 1.jpg"), pear);

    press("Delete");
    expectWindow("");
    press("Return");
    becomes("Trip\napple.jpg\npear 1.jpg\n");
    EXPECT_TRUE(fs::exists(home / ".XDG_DATA_HOME/Trash/files/pear.jpg"));
    press("ctrl+z");
    becomes("Trip\napple.jpg\npear 1.jpg\npear.jpg\n");
    EXPECT_EQ(readFile(photos / "pear.jpg"), pear);
}

TEST_F(BrowsingTest, RenamesAndMovesFilesAndTakesItBack)
{
    start(photos, "Pictures");
    type("pear");
    expectWindow("Pictures - (pear.jpg)");
    press("F2");
    type("plum");
    press("Return");
    expectWindow("Pictures - (plum.jpg)");
    press("ctrl+x ctrl+shift+g");
    expectWindow("Go to Folder");
    type(photos / "Trip");
    press("Return");
    expectWindow("Trip");
    press("ctrl+v");
    EXPECT_TRUE(comesTrue([&] { return fs::exists(photos / "Trip/plum.jpg"); }));
    press("alt+Left");
    expectWindow("Pictures");
    press("ctrl+z");
    EXPECT_TRUE(comesTrue([&] { return fs::exists(photos / "plum.jpg"); }));
    press("ctrl+z");
    EXPECT_TRUE(comesTrue([&] { return fs::exists(photos / "pear.jpg"); }));
}
