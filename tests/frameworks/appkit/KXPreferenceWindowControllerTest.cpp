#include "KXPreferenceWindowController.h"
#include "KXPreferencePane.h"
#include "support.h"

#include <QAbstractButton>
#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>
#include <QScreen>
#include <QTest>
#include <QToolBar>
#include <QVBoxLayout>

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
    window.findChild<QToolBar *>()->actions().at(0)->setText(
        "Settings with a name that is far wider than their page");
    EXPECT_TRUE(waitFor([&] {
        return window.width() > 500 && window.width() >= window.findChild<QToolBar *>()->sizeHint().width();
    }));
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
    EXPECT_THAT(events, ElementsAre("General shown", "General closed", "Maps shown", "Maps closed"));
}

TEST(KXPreferenceWindowController, TurnsItsPagesByKeys)
{
    KXPreferenceWindowController window;
    for (const char *name : {"General", "Maps", "Update"})
        window.addPreferencePane(new KXPreferencePane, name, "prefs_General");
    window.show();
    window.activateWindow();
    EXPECT_TRUE(waitFor([&] { return QApplication::activeWindow() == &window; }));
    std::vector<std::string> pages;
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QWidget *focus = QApplication::focusWidget();
        QTest::keyClick(focus ? focus : &window, key, modifiers);
        pages.push_back(window.windowTitle().section(' ', 0, 0).toStdString());
    };
    press(Qt::Key_Tab, Qt::ControlModifier);
    press(Qt::Key_PageDown, Qt::ControlModifier);
    press(Qt::Key_PageUp, Qt::ControlModifier);
    press(Qt::Key_Tab); // to the list of pages
    press(Qt::Key_Right);
    press(Qt::Key_Left);
    EXPECT_THAT(pages, ElementsAre("Maps", "Update", "Maps", "Maps", "Update", "Maps"));
}

TEST(KXPreferenceWindowController, HandsTheKeysFromPageToPage)
{
    KXPreferenceWindowController window;
    for (const char *name : {"General", "Maps"}) {
        auto *pane = new KXPreferencePane;
        auto *column = new QVBoxLayout(pane);
        for (const char *field : {"first", "second"})
            column->addWidget(new QCheckBox(QString(name) + ' ' + field));
        window.addPreferencePane(pane, name, "prefs_General", "#help");
    }
    window.show();
    window.activateWindow();
    EXPECT_TRUE(waitFor([&] { return QApplication::activeWindow() == &window; }));
    const auto focus = [] {
        const auto *button = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
        return button ? button->text().toStdString() : "nothing";
    };
    const auto turn = [&] {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_PageDown, Qt::ControlModifier);
        return focus();
    };
    EXPECT_EQ(focus(), "General first");
    EXPECT_EQ(turn(), "Maps first");
    EXPECT_EQ(turn(), "General first");
    const auto *pages = window.findChild<QToolBar *>();
    pages->widgetForAction(pages->actions().first())->setFocus();
    EXPECT_EQ(turn(), "Maps");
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

TEST(KXPreferenceWindowController, ReachesItsPagesInEveryLayout)
{
    using Window = KXPreferenceWindowController;
    for (const Window::Layout layout : {Window::Single, Window::PopUp, Window::TopBar, Window::IconGrid}) {
        SCOPED_TRACE(layout);
        Window window(layout);
        window.addPreferencePane(new KXPreferencePane, "General", "prefs_General", {}, "System");
        window.addPreferencePane(new KXPreferencePane, "Maps", "prefs_MapsPrefs", {}, "System");
        window.show();
        if (auto *popUp = window.findChild<QComboBox *>())
            QTest::keyClick(popUp, Qt::Key_Down);
        if (auto *icons = window.findChild<QListWidget *>())
            QTest::mouseClick(
                icons->viewport(), Qt::LeftButton, {}, icons->visualItemRect(icons->item(1)).center());
        EXPECT_EQ(window.windowTitle(), "Maps Preferences");
        if (layout == Window::IconGrid) {
            const QList<QAction *> buttons = window.findChild<QToolBar *>()->actions();
            buttons.at(2)->trigger();
            EXPECT_EQ(window.windowTitle(), "General Preferences");
            buttons.at(0)->trigger();
            buttons.at(2)->trigger(); // there is no next one to the grid
            EXPECT_TRUE(window.findChild<QListWidget *>()->isVisible());
        }
    }
}
