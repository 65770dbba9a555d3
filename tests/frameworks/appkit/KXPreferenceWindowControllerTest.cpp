#include "KXPreferenceWindowController.h"
#include "KXPreferencePane.h"
#include "support.h"

#include <QAction>
#include <QScreen>
#include <QTest>
#include <QToolBar>

using testing::ElementsAre;

namespace {

std::vector<std::string> events;

class Pane : public KXPreferencePane {
public:
    explicit Pane(const char *name, QSize size)
        : m_name(name)
    {
        setFixedSize(size);
    }

private:
    void prefViewAttached() override { events.push_back(m_name + " shown"); }
    void didClose() override { events.push_back(m_name + " closed"); }

    std::string m_name;
};

} // namespace

TEST(KXPreferenceWindowController, ShowsOnePageAndTellsPagesWhenTheyComeAndGo)
{
    KXPreferenceWindowController window;
    window.addPreferencePane(new Pane("General", {300, 200}), "General", "prefs_General");
    window.addPreferencePane(new Pane("Maps", {500, 100}), "Maps", "prefs_MapsPrefs", "#maps");
    window.show();
    EXPECT_EQ(window.windowTitle(), "General Preferences");
    const int width = window.width();

    window.findChild<QToolBar *>()->actions().at(1)->trigger();
    EXPECT_EQ(window.windowTitle(), "Maps Preferences");
    EXPECT_TRUE(waitFor([&] { return window.width() > width; }));
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
    EXPECT_THAT(events, ElementsAre("General shown", "General closed", "Maps shown", "Maps closed"));
}

TEST(KXPreferenceWindowController, StaysOnAScreenThatIsSmallerThanItsPage)
{
    KXPreferenceWindowController window;
    auto *pane = new KXPreferencePane;
    pane->setFixedSize(5000, 5000);
    window.addPreferencePane(pane, "General", "prefs_General");
    window.show();
    EXPECT_TRUE(window.screen()->availableGeometry().contains(window.frameGeometry()));
}
