#include "ProgramTest.h"

#include <memory>

#include <QColorSpace>

#include <xcb/xcb.h>

namespace fs = std::filesystem;

namespace {

class ViewingTest : public ProgramTest {
protected:
    ViewingTest()
    {
        for (const char *color : {"blue", "lime", "red"}) {
            output("convert -size 600x400 xc:" + std::string(color) + ' '
                + quoted(photos / (std::string(color) + ".png")));
        }
    }

    void expectPicture(const std::string &color) const
    {
        expectWindow(color + ".png");
        EXPECT_TRUE(comesTrue([&] {
            return screenshot().pixelColor(windowRect().center()) == QColor(color.c_str());
        })) << color;
    }

    // As the desktop's colour settings do.
    static void setScreenProfile(const QByteArray &profile)
    {
        const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> screen(
            xcb_connect(nullptr, nullptr), xcb_disconnect);
        const std::string name = "_ICC_PROFILE";
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> property(
            xcb_intern_atom_reply(
                screen.get(), xcb_intern_atom(screen.get(), false, name.size(), name.c_str()), nullptr),
            free);
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(screen.get())).data->root;
        const xcb_void_cookie_t change = xcb_change_property_checked(screen.get(), XCB_PROP_MODE_REPLACE,
            root, property->atom, XCB_ATOM_CARDINAL, 8, profile.size(), profile.constData());
        EXPECT_EQ(xcb_request_check(screen.get(), change), nullptr);
    }

    // A few grey words in the middle of a black view, and nothing else.
    bool showsMessage() const
    {
        const QImage view = screenshot().copy(windowRect().adjusted(4, 80, -4, -4));
        QRect marks;
        for (int y = 0; y < view.height(); ++y) {
            for (int x = 0; x < view.width(); ++x) {
                if (qGray(view.pixel(x, y)) > 60)
                    marks |= QRect(x, y, 1, 1);
            }
        }
        return marks.contains(view.rect().center()) && marks.width() > 100 && marks.height() < 160;
    }
};

} // namespace

TEST_F(ViewingTest, OpensByDoubleClickAndStepsThroughTheFolder)
{
    start(photos, "Pictures");
    QPoint thumbnail;
    ASSERT_TRUE(comesTrue([&] {
        const QImage screen = screenshot();
        for (int y = 0; y < screen.height(); y += 8) {
            for (int x = 0; x < screen.width(); x += 8) {
                thumbnail = QPoint(x + 8, y + 8);
                if (screen.pixelColor(x, y) == Qt::green)
                    return true;
            }
        }
        return false;
    }));
    doubleClick(thumbnail);
    expectPicture("lime");
    press("Right");
    expectPicture("red");
    click(windowRect().center(), 4);
    expectPicture("lime");

    press("F11");
    EXPECT_TRUE(comesTrue([&] { return windowRect() == screenshot().rect(); }));
    press("Left");
    expectPicture("blue");
    doubleClick(windowRect().center());
    EXPECT_TRUE(comesTrue([&] { return windowRect().width() < 700; }));
    press("Escape");
    expectWindow("Pictures - (blue.png)");
}

TEST_F(ViewingTest, FollowsTheMonitorsProfile)
{
    const QColor red =
        QColorSpace(QColorSpace::SRgb).transformationToColorSpace(QColorSpace::AdobeRgb).map(QColor(Qt::red));
    const auto shows = [&](int expected) {
        return comesTrue(
            [&] { return std::abs(screenshot().pixelColor(windowRect().center()).red() - expected) < 2; });
    };
    setScreenProfile(QColorSpace(QColorSpace::AdobeRgb).iccProfile());
    start(photos / "red.png", "red.png");
    EXPECT_TRUE(shows(red.red()));
    setScreenProfile({});
    EXPECT_TRUE(shows(255));
}

// The window takes the size of each picture, whatever size the user has given it.
TEST_F(ViewingTest, KeepsTheButtonUnderThePointer)
{
    output("convert -size 300x700 xc:lime " + quoted(photos / "lime.png"));
    start(photos / "blue.png", "blue.png");
    output("xdotool getactivewindow windowsize --sync 700 300");
    const QPoint next = windowRect().topLeft() + QPoint(52, 38);
    click(next);
    expectPicture("lime");
    click(next);
    expectPicture("red");
}

TEST_F(ViewingTest, TellsWhatItCannotShow)
{
    writeFile(photos / "damaged.png", readFile(photos / "red.png").substr(0, 20));
    writeFile(photos / "notes.txt", "Buy film\n");
    start(photos / "notes.txt", "notes.txt");
    EXPECT_TRUE(comesTrue([&] { return showsMessage(); }));
    output("timeout 30 " + program + " " + quoted(photos / "red.png"));
    expectPicture("red");
    EXPECT_FALSE(showsMessage());
    output("timeout 30 " + program + " " + quoted(photos / "damaged.png"));
    expectWindow("damaged.png");
    EXPECT_TRUE(comesTrue([&] { return showsMessage(); }));

    // The last window makes way for a browser.
    press("Return");
    expectWindow("Pictures - (damaged.png)");
    type("lime");
    expectWindow("Pictures - (lime.png)");
}

TEST_F(ViewingTest, TrashesThePictureOnScreen)
{
    start(photos, "Pictures");
    type("lime");
    expectWindow("Pictures - (lime.png)");
    press("Return");
    expectPicture("lime");
    press("Right");
    expectPicture("red");
    press("Delete");
    expectWindow("");
    press("Return");
    expectPicture("lime");
    EXPECT_EQ(output("ls " + quoted(photos)), "blue.png\nlime.png\n");
    EXPECT_TRUE(fs::exists(home / ".XDG_DATA_HOME/Trash/files/red.png"));
}

TEST_F(ViewingTest, OpensInFullScreenOnTheChosenMonitor)
{
    output("xrandr --setmonitor left 580/150x800/210+0+0 screen");
    output("xrandr --setmonitor right 700/180x800/210+580+0 none");
    const QRect right(580, 0, 700, 800);
    setSettings({{"PreviewScreen", 1}, {"DefaultFullscreenScreen", true}});
    start(photos / "red.png", "red.png");
    EXPECT_TRUE(comesTrue([&] { return windowRect() == right; }));
    press("F11");
    EXPECT_TRUE(comesTrue([&] { return right.contains(windowRect(), true); }));
    expectPicture("red");
}
