/*
 * Checks through Qt's accessibility tree that widgets which can take the keyboard have names, that
 * the selected picture can be found by its name, and that toggling through the accessibility
 * interface has the effect of a click. The fixture makes two pictures, opens their folder in a
 * browser window and selects the second before a test body runs. The tests then run commands by
 * name and walk the visible items of the windows that result. They share the one browser window,
 * so a command's other windows are closed before the next command runs.
 */
#include "BrowserWindowController.h"
#include "IVObjectsController.h"
#include "ImageWindowController.h"
#include "PreferenceWindowController.h"
#include "Program.h"
#include "opening.h"
#include "support.h"
#include "systemImages.h"

#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QTest>
#include <QTimer>
#include <QToolBar>

namespace {

using Visit = std::function<void(QAccessibleInterface &)>;

// As a screen reader walks through what is on the screen.
void walk(QAccessibleInterface *item, const Visit &visit)
{
    // Null is allowed, so callers can pass the result of a query directly. An invisible item ends
    // the walk for its whole subtree, not just for itself.
    if (!item || !item->isValid() || item->state().invisible)
        return;
    visit(*item);
    for (int i = 0; i < item->childCount(); ++i)
        walk(item->child(i), visit);
}

// Lists class names from the item outwards, so a failure tells where it sits: a QLineEdit directly
// in a QDialog gives " < QLineEdit < QDialog". An item without an object gives an empty string.
std::string describe(const QAccessibleInterface &item)
{
    QString place;
    for (const QObject *object = item.object(); object; object = object->parent())
        place += QString(" < ") + object->metaObject()->className();
    return place.toStdString();
}

class AccessibilityTest : public testing::Test {
protected:
    AccessibilityTest()
    {
        installSystemImages();
        for (const char *name : {"apple.png", "pear.png"})
            output("convert rose: " + quoted(folder / name));
        opening::receive({.paths = {folder.path()}});
        browser = BrowserWindowController::currentBrowser();
        IVObjectsController &list = *browser->imageController();
        // Index 1 exists only once both pictures are listed, and the tests rely on the active
        // window and its focus.
        EXPECT_TRUE(waitFor([&] { return list.numberOfVisibleImages() == 2 && browser->isActiveWindow(); }));
        list.selectImages({list.imageAtIndex(1)});
    }

    static void expectNames(const std::string &window)
    {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (!widget->isVisible())
                continue;
            walk(QAccessible::queryAccessibleInterface(widget), [&](const QAccessibleInterface &item) {
                // A cell of a table may be empty, and a proxy has the name for those it stands for.
                const auto *control = qobject_cast<QWidget *>(item.object());
                if (control && !control->focusProxy() && item.state().focusable) {
                    EXPECT_FALSE(item.text(QAccessible::Name).isEmpty()) << window << ':' << describe(item);
                }
            });
        }
    }

    // All pages of the preferences.
    static void expectNamesOfPages()
    {
        for (auto *window : QApplication::topLevelWidgets()) {
            if (!qobject_cast<PreferenceWindowController *>(window))
                continue;
            // Each page is triggered before its check, because the walk skips what is hidden. The
            // tool tip only labels failures.
            for (QAction *page : window->findChild<QToolBar *>()->actions()) {
                page->trigger();
                expectNames(page->toolTip().toStdString());
            }
        }
    }

    // Some windows hold the command until they close.
    void look(const QString &command) const
    {
        // Set before the command runs, since a modal dialog keeps run() from returning and only
        // its event loop can then fire this timer. Closing the dialogs here lets run() return.
        QTimer::singleShot(200, browser, [&] {
            expectNames(command.toStdString());
            expectNamesOfPages();
            while (QWidget *dialog = QApplication::activeModalWidget())
                dialog->close();
        });
        EXPECT_TRUE(ActionRouter::sharedRouter()->run(command)) << command.toStdString();
        bool isOver = false;
        // For a command that returns at once, the check is still pending. This timer starts later
        // and takes longer, 300 against 200 ms, so the check comes first, while the command it
        // holds by reference still exists.
        QTimer::singleShot(300, browser, [&] { isOver = true; });
        waitFor([&] { return isOver; });
        // Windows that aren't modal are still open at this point.
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (widget != browser && widget->isVisible())
                widget->close();
        }
        browser->activateWindow();
        waitFor([&] { return QApplication::activeWindow() == browser; });
    }

    // Declared before the program, so the folder is removed only after the program is destroyed.
    TempFolder folder;
    Program program;
    BrowserWindowController *browser = nullptr;
};

} // namespace

TEST_F(AccessibilityTest, FindsTheSelectedPictureByItsName)
{
    std::vector<std::string> selected;
    walk(QAccessible::queryAccessibleInterface(browser), [&](const QAccessibleInterface &item) {
        if (item.state().selected && item.role() == QAccessible::ListItem)
            selected.push_back(item.text(QAccessible::Name).toStdString());
    });
    // Exactly one match is expected: it fails too if apple.png is also reported as selected.
    EXPECT_THAT(selected, testing::ElementsAre("pear.png"));
}

TEST_F(AccessibilityTest, FindsANameForAllThatTakesTheKeyboard)
{
    program.actions.run("switchInspector");
    expectNames("browser");
    for (const char *view : {"selectListView", "selectIconView"}) {
        program.actions.run(view);
        QWidget *const pictures = QApplication::focusWidget();
        QTest::keyClick(pictures, Qt::Key_F2);
        // Without this, a key that opened no editor would go unnoticed, as the name check would
        // pass on the unchanged window.
        EXPECT_NE(QApplication::focusWidget(), pictures) << view;
        expectNames(view);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    }
    for (const char *command :
        {"showHelp", "showAcknowledgments", "showAboutBox", "showPreferences", "saveDocumentAs",
            "showBatchExportWindow", "print", "showBatchRenameWindow", "showBatchMetadataChangeWindow",
            "manageIPTCPresets", "showThumbnailOptions", "showGoToFolderSheet", "open", "showActivity",
            "showImageCorrectionInspector", "shareOnFlickr", "sendByEmail", "copyFiles", "openImage"})
        look(command);
    program.actions.run("selectAll");
    look("showBatchRenameWindow"); // of several it asks for other things
    look("newSmartFolder");
}

// In the toolbar, which learns late that a button has a mark, and on a page of settings.
TEST_F(AccessibilityTest, TogglesAsAClickDoes)
{
    // Tells whether it found a match, so waitFor can repeat it: a try that finds none changes
    // nothing. The walk goes on after a match, so a second item of the same name would be toggled
    // as well.
    const auto toggles = [](const QString &name) {
        bool isFound = false;
        walk(QAccessible::queryAccessibleInterface(QApplication::activeWindow()), [&](auto &item) {
            if (item.text(QAccessible::Name) == name && item.state().checkable) {
                item.actionInterface()->doAction(QAccessibleActionInterface::toggleAction());
                isFound = true;
            }
        });
        return isFound;
    };
    // Asks the program for the state through a fresh action, so the result doesn't depend on what
    // the button itself claims.
    const auto showsStrip = [&] {
        QAction action;
        program.actions.validate(&action, "selectStripView");
        return action.isChecked();
    };
    EXPECT_FALSE(showsStrip());
    EXPECT_TRUE(waitFor([&] { return toggles("Strip"); }));
    EXPECT_TRUE(waitFor(showsStrip));

    program.actions.run("showPreferences");
    // The search starts at the active window, so the preferences must be in front first.
    EXPECT_TRUE(waitFor([&] { return QApplication::activeWindow() != browser; }));
    // Compared with the earlier value, so the test works whether the setting starts on or off.
    const bool wasOn = program.browserPrefs.showFileExtension();
    EXPECT_TRUE(toggles("Show file extensions"));
    EXPECT_TRUE(waitFor([&] { return program.browserPrefs.showFileExtension() != wasOn; }));
}
