#include "IVBlockView.h"
#include "GeneralPrefs.h"
#include "IVSidebarView.h"
#include "support.h"

#include <QLabel>
#include <QTest>

TEST(IVBlockView, FoldsAtAClickOnItsTitleAndStaysSoAfterARestart)
{
    Settings settings{std::filesystem::path()};
    GeneralPrefs prefs;
    IVSidebarView sidebar;
    auto *content = new QLabel("Content");
    content->setMinimumHeight(100);
    auto *block = new IVBlockView(content);
    block->setTitle("Exposure", "browser");
    sidebar.addBlockView(block);
    sidebar.resize(300, 400);
    sidebar.show();
    EXPECT_EQ(block->height(), 123);
    const auto clickTitle = [block] { QTest::mouseClick(block->childAt(150, 10), Qt::LeftButton); };

    clickTitle();
    EXPECT_TRUE(waitFor([&] { return block->height() == 23; }));
    EXPECT_TRUE(prefs.isSidebarBlockCollapsed("browser.Exposure"));
    IVBlockView later;
    later.setTitle("Exposure", "browser");
    EXPECT_TRUE(later.isCollapsed());

    // What grew meanwhile has its full height at once.
    content->setMinimumHeight(150);
    clickTitle();
    EXPECT_TRUE(waitFor([&] { return block->height() == 173; }));
    EXPECT_FALSE(prefs.isSidebarBlockCollapsed("browser.Exposure"));

    block->setCanCollapse(false);
    clickTitle();
    EXPECT_FALSE(block->isCollapsed());
}
