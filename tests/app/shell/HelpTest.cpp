#include "HelpWindow.h"
#include "KXPreferencePane.h"
#include "PreferenceWindowController.h"
#include "Program.h"
#include "support.h"

#include <QApplication>
#include <QListWidget>
#include <QTextBrowser>
#include <QToolBar>
#include <QToolButton>

namespace {

HelpWindow *book()
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (auto *found = dynamic_cast<HelpWindow *>(window))
            return found;
    }
    return nullptr;
}

} // namespace

TEST(Help, OpensAtTheChapterOfEachPaneAndKnowsTheKeysOfTheMenus)
{
    Program program;
    PreferenceWindowController preferences(program.updater);
    for (QAction *pane : preferences.findChild<QToolBar *>()->actions()) {
        pane->trigger();
        preferences.findChild<KXPreferencePane *>()
            ->parent()
            ->findChild<QToolButton *>({}, Qt::FindDirectChildrenOnly)
            ->click();
        ASSERT_TRUE(book());
        EXPECT_EQ(book()->findChild<QListWidget *>()->currentItem()->text().toStdString(),
            "Preferences: " + pane->toolTip().toStdString());
        const auto *page = book()->findChild<QTextBrowser *>();
        QTextCursor top = page->cursorForPosition({40, 22});
        top.select(QTextCursor::LineUnderCursor);
        EXPECT_EQ(top.selectedText().toStdString(), "Preferences: " + pane->toolTip().toStdString());
    }
    EXPECT_THAT(book()->findChild<QTextBrowser *>()->toPlainText().toStdString(),
        testing::HasSubstr("Rating → Unrated\nAlt+0"));
}
