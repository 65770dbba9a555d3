#include "BrowsingTest.h"

#include <sstream>

namespace {

struct Screen {
    QSize points;
    int scale;
};

void PrintTo(const Screen &screen, std::ostream *out)
{
    *out << screen.points.width() << 'x' << screen.points.height() << '@' << screen.scale;
}

class SmallScreenTest : public BrowsingTest, public testing::WithParamInterface<Screen> {
protected:
    SmallScreenTest()
        : BrowsingTest(GetParam().scale, GetParam().points)
    {
    }

    // Of the window that gets the keys, with the frame that the desktop draws around it.
    QRect frame() const
    {
        std::istringstream numbers(
            output("xprop -id $(xdotool getactivewindow) _NET_FRAME_EXTENTS | sed 's/.*=//; s/,//g'"));
        int left = 0, right = 0, top = 0, bottom = 0;
        numbers >> left >> right >> top >> bottom;
        return windowRect().adjusted(-left, -top, right, bottom);
    }

    // A name that is being typed takes the first Escape.
    void closeWindow() const
    {
        EXPECT_TRUE(comesTrue([&] {
            press("Escape");
            return output("(xdotool getactivewindow getwindowname || true)").starts_with("Pictures");
        }));
    }

    void expectOnScreen(const std::string &title) const
    {
        expectWindow(title);
        const QRect screen({}, GetParam().points * GetParam().scale);
        EXPECT_TRUE(comesTrue([&] { return screen.contains(frame()); }))
            << title << ' ' << frame().width() << 'x' << frame().height() << '+' << frame().y();
    }
};

TEST_P(SmallScreenTest, ShowsEveryWindowAsAWhole)
{
    start(photos, "Pictures");
    select("apple");
    const std::pair<const char *, const char *> windows[] = {
        {"ctrl+shift+s", "Save As"},
        {"ctrl+shift+e", "Export 1 Image"},
        {"ctrl+p", "Print Layout"},
        {"shift+F2", "Rename"},
        {"ctrl+o", "Open"},
        {"ctrl+shift+g", "Go to Folder"},
        {"ctrl+j", "View Options"},
        {"alt+m b", "Change Metadata of 1 Image"},
        {"alt+m m", "Metadata Presets"},
        {"alt+g a", "File Activity"},
        {"alt+h a", "Acknowledgments"},
        {"F1", "Help"},
    };
    for (const auto &[keys, title] : windows) {
        press(keys);
        expectOnScreen(title);
        closeWindow();
    }
    press("ctrl+comma");
    for (const char *page :
        {"General", "Fonts & Colors", "Slideshow", "Maps", "Web Accounts", "Software Update"}) {
        expectOnScreen(page + std::string(" Preferences"));
        press("ctrl+Page_Down");
    }
    closeWindow();

    // It grows for its inspector, and back.
    press("Return");
    expectOnScreen("apple.jpg");
    const QRect viewer = windowRect();
    press("ctrl+alt+i");
    EXPECT_TRUE(comesTrue([&] { return windowRect().width() > viewer.width(); }));
    expectOnScreen("apple.jpg");
    EXPECT_GT(windowRect().height(), viewer.height());
    press("ctrl+alt+i");
    EXPECT_TRUE(comesTrue([&] { return windowRect().size() == viewer.size(); }));
}

INSTANTIATE_TEST_SUITE_P(Screens, SmallScreenTest,
    testing::Values(Screen{{1024, 600}, 1}, Screen{{1366, 768}, 1}, Screen{{960, 540}, 2}));

} // namespace
