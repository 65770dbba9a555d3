#include "SavingPanel.h"
#include "IVEditingManager.h"
#include "ProgramUpToImages.h"
#include "support.h"

#include <memory>
#include <thread>

#include <QApplication>
#include <QCloseEvent>
#include <QProgressDialog>
#include <QWidget>
#include <QWindow>

namespace {

QProgressDialog *shownPanel()
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (auto *panel = qobject_cast<QProgressDialog *>(window); panel && panel->isVisible())
            return panel;
    }
    return nullptr;
}

} // namespace

TEST(SavingPanel, CannotBeClosedAndOutlastsTheWindowBehindIt)
{
    const ProgramUpToImages program;
    auto window = std::make_unique<QWidget>();
    window->show();
    window->activateWindow();
    ASSERT_TRUE(waitFor([&] { return QApplication::activeWindow() == window.get(); }));

    SavingPanel panel(IVEditingManager::defaultEditingManager());
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    panel.update();
    ASSERT_TRUE(shownPanel());
    QCloseEvent byTheUser;
    QApplication::sendEvent(shownPanel()->windowHandle(), &byTheUser);
    EXPECT_TRUE(shownPanel());

    window.reset();
    panel.update();
    EXPECT_TRUE(shownPanel());
}
