#include "ProgramTest.h"

#include <csignal>

namespace fs = std::filesystem;

namespace {

class BrowserWindowTest : public ProgramTest {
protected:
    BrowserWindowTest()
    {
        fs::create_directory(photos / "Trip");
        makePhoto("apple.jpg");
        makePhoto("Trip/pear.jpg", "gold");
    }

    // Around all pixels of a colour in a part of the screen.
    QRect boundsOf(QRgb color, const QRect &area) const
    {
        const QImage screen = screenshot();
        const QRect searched = area & screen.rect();
        QRect bounds;
        for (int y = searched.top(); y <= searched.bottom(); ++y) {
            for (int x = searched.left(); x <= searched.right(); ++x) {
                if (screen.pixel(x, y) == color)
                    bounds |= QRect(x, y, 1, 1);
            }
        }
        return bounds;
    }

    // Nothing else in the window is black, and its edges are the dividers of all other panes.
    QRect imagePane() const { return boundsOf(qRgb(0, 0, 0), windowRect()); }

    // The words on the ground of the thumbnails, in the default theme's colour of names.
    QRect notice() const
    {
        const QRect window = windowRect();
        return boundsOf(qRgb(236, 236, 236), window.adjusted(window.width() / 4, 100, 0, -100));
    }

    void goTo(const fs::path &folder) const
    {
        press("ctrl+shift+g");
        expectWindow("Go to Folder");
        type(folder);
        press("Return");
        expectWindow(folder.filename());
    }
};

} // namespace

TEST_F(BrowserWindowTest, FoldersViewModeAndPaneSizesReturnAfterARestart)
{
    start(quoted(photos) + ' ' + quoted(photos / "Trip"), "Pictures");
    press("ctrl+2");
    expectWindow("Pictures - (apple.jpg)");
    QRect pane;
    ASSERT_TRUE(comesTrue([&] {
        pane = imagePane();
        return windowRect().width() == 1280 && pane.width() > 950; // the first window fills the screen
    }));
    // A divider may jump by a point or two when it is taken.
    const auto moveCorner = [&](QPoint divider, QPoint distance) {
        const QPoint goal = pane.topLeft() + distance;
        drag(divider, divider + distance);
        return comesTrue([&] { return ((pane = imagePane()).topLeft() - goal).manhattanLength() <= 3; });
    };
    const auto becomes = [&](const QRect &expected) {
        return comesTrue([&] { return imagePane() == expected; });
    };
    ASSERT_TRUE(moveCorner({pane.left() - 1, 500}, {80, 0}));
    ASSERT_TRUE(moveCorner({600, pane.top() - 1}, {0, 80}));
    press("ctrl+alt+i");
    pane.setRight(windowRect().right() - 320 - 1);
    ASSERT_TRUE(becomes(pane));

    for (const int signal : {SIGTERM, SIGKILL}) {
        expectFoldersOpened();
        kill(signal);
        wait();
        start("", "Pictures - (apple.jpg)");
        EXPECT_TRUE(becomes(pane));
        EXPECT_TRUE(comesTrue([&] {
            press("End"); // the second folder may still be read
            return output("xdotool getactivewindow getwindowname").starts_with("Trip - (pear.jpg)");
        }));
    }
}

TEST_F(BrowserWindowTest, FillsTheScreenAndComesBack)
{
    const QRect screen(0, 0, 1280, 800);
    start(quoted(photos), "Pictures");
    press("F11");
    EXPECT_TRUE(comesTrue([&] { return windowRect() == screen; }));
    press("F11");
    EXPECT_TRUE(comesTrue([&] { return windowRect().top() > 0 && windowRect().width() == screen.width(); }));
}

// One line in the middle, another for each reason, and no question to answer.
TEST_F(BrowserWindowTest, SaysCalmlyWhyThereIsNothingToSee)
{
    fs::create_directory(photos / "Empty");
    fs::create_directory(photos / "Locked");
    fs::permissions(photos / "Locked", fs::perms::none);

    QList<QRect> notices;
    const auto showsNewNotice = [&] {
        return comesTrue([&] {
            const QRect line = notice();
            const bool isNew = line.width() > 100 && line.height() < 30 && !notices.contains(line);
            if (isNew)
                notices.append(line);
            return isNew;
        });
    };
    start(quoted(photos / "Empty"), "Empty");
    EXPECT_TRUE(showsNewNotice());
    fs::remove(photos / "Empty");
    EXPECT_TRUE(showsNewNotice());
    goTo(photos / "Locked");
    EXPECT_TRUE(showsNewNotice());
    goTo(photos / "Trip");
    press("ctrl+f");
    type("zebra");
    EXPECT_TRUE(showsNewNotice());
    expectWindow("Trip");
    EXPECT_EQ(quit(), 0);
}
