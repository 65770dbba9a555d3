#include "BrowserWindowController.h"
#include "ImageWindowController.h"
#include "Program.h"
#include "ToolbarController.h"
#include "opening.h"
#include "support.h"
#include "systemImages.h"

#include <QAction>
#include <QApplication>

// A command that nobody knows would be grey for ever.
TEST(Menu, HasNoCommandThatNoWindowTakes)
{
    installSystemImages();
    const TempFolder folder;
    output("convert rose: " + quoted(folder / "a.png"));
    Program program;
    opening::newBrowserFromLastFolders();
    ASSERT_TRUE(ImageWindowController::viewerWithPath(folder / "a.png"));

    QStringList commands;
    for (const QAction *action : program.actions.findChildren<QAction *>())
        commands.append(action->objectName());
    std::vector<const CommandTarget *> takers{&program.actions};
    for (const QWidget *widget : QApplication::allWidgets()) {
        if (const auto *taker = dynamic_cast<const CommandTarget *>(widget))
            takers.push_back(taker);
        const auto *toolbar = qobject_cast<const ToolbarController *>(widget);
        for (const ToolbarItem &item : toolbar ? toolbar->allItems() : QList<ToolbarItem>()) {
            for (const ToolbarButton &button : item.buttons)
                commands.append(button.command);
        }
    }
    EXPECT_GT(commands.size(), 100);
    for (const QString &command : std::as_const(commands)) {
        EXPECT_TRUE(std::ranges::any_of(takers, [&](const auto *taker) { return taker->command(command); })
            || command.isEmpty())
            << command.toStdString();
    }
}
