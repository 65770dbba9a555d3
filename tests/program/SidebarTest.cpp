#include "ProgramTest.h"

namespace fs = std::filesystem;

namespace {

// The window's title tells which row is selected.
class SidebarTest : public ProgramTest {
protected:
    // A click below the rows leaves the selection as it is.
    void focusSidebar() const { click(windowRect().bottomLeft() + QPoint(50, -80)); }

    // Rows come when the disk has answered, so the keys are pressed until they lead to a folder.
    bool reaches(const std::string &name, const std::string &keys = "Down") const
    {
        return comesTrue([&] {
            press(keys);
            return output("xdotool getactivewindow getwindowname") == name + " — Vosk\n";
        });
    }
};

} // namespace

TEST_F(SidebarTest, OpensTheSameRowsAfterARestartAndShowsNewFolders)
{
    fs::create_directories(photos / "Trip/Day");
    start(photos, "Pictures");
    focusSidebar();
    ASSERT_TRUE(reaches("Day", "period Down"));
    press("Up Up");
    expectWindow("Pictures");
    EXPECT_EQ(quit(), 0);

    start("", "Pictures");
    focusSidebar();
    ASSERT_TRUE(reaches("Day"));
    output("mkdir " + quoted(photos / "Trip/Night"));
    ASSERT_TRUE(reaches("Night"));
    output("mkdir " + quoted(photos / "Zoo"));
    ASSERT_TRUE(reaches("Zoo"));
    EXPECT_EQ(quit(), 0);
}
