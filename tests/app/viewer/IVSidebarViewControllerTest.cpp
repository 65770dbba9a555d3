#include "IVSidebarViewController.h"

#include "CanvasTools.h"
#include "ProgramUpToCommands.h"
#include "support.h"

#include <QAbstractButton>

namespace {

class IVSidebarViewControllerTest : public testing::Test, protected ProgramUpToCommands {
protected:
    void attach(const QString &tab) { inspector.attachTab({tab, "sb_info", tab, new QWidget(&inspector)}); }
    void click(const QString &tab) const
    {
        for (auto *button : inspector.findChildren<QAbstractButton *>()) {
            if (button->toolTip() == tab)
                button->click();
        }
    }

    CanvasTools tools;
    IVSidebarViewController inspector{"viewer", tools};
};

TEST_F(IVSidebarViewControllerTest, TheChosenTabReturnsWhenItCan)
{
    for (const char *tab : {"Chosen before", "Never chosen", "Frames"})
        attach(tab);
    EXPECT_EQ(inspector.selectedTab(), "Metadata");
    click("Chosen before");
    click("Frames");
    inspector.detachTab("Frames");
    inspector.detachTab("Frames");
    EXPECT_EQ(inspector.selectedTab(), "Chosen before");
    attach("Frames");
    EXPECT_EQ(inspector.selectedTab(), "Frames");

    attach("Import");
    inspector.selectTab("Import");
    EXPECT_EQ(GeneralPrefs::sharedPrefs().sidebarBlockText("viewer.selected"), "Frames");
    inspector.detachTab("Import");
    EXPECT_EQ(inspector.selectedTab(), "Frames");

    IVSidebarViewController next("viewer", tools);
    EXPECT_EQ(next.selectedTab(), "Metadata");
    next.attachTab({"Frames", "sb_info", "Frames", new QWidget});
    EXPECT_EQ(next.selectedTab(), "Frames");
}

} // namespace
