#include "IVSplitView.h"
#include "Settings.h"
#include "support.h"

#include <QTest>

namespace {

const QString key = "NSSplitView Subview Frames Browser";

class IVSplitViewTest : public testing::Test {
protected:
    // As a window starts: panes, then their kept sizes, then its own size.
    std::unique_ptr<IVSplitView> open(int width)
    {
        auto split = std::make_unique<IVSplitView>();
        split->setHandleWidth(1);
        split->addItem({"sidebar", new QWidget, 100, 500, 350, true, 180});
        split->addItem({.identifier = "main", .view = new QWidget, .minimum = 200, .isMain = true});
        split->addItem({"inspector", new QWidget, 295, 500, 320});
        m_knowsSizes = split->setAutosaveName("Browser");
        split->resize(width, 600);
        split->show();
        return split;
    }

    Settings m_settings{std::filesystem::path()};
    bool m_knowsSizes = false;
};

} // namespace

TEST_F(IVSplitViewTest, KeepsPanesOverARestartInAWindowOfAnotherSize)
{
    auto split = open(1202);
    EXPECT_FALSE(m_knowsSizes);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 530, 320}));
    split->resize(1302, 600);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 630, 320}));

    split->setCollapsed("inspector", true);
    EXPECT_TRUE(split->isCollapsed(new QWidget(split->view("inspector"))));
    EXPECT_FALSE(split->isCollapsed(split->view("main")));
    EXPECT_EQ(split->sizes(), (QList<int>{350, 950, 0}));
    EXPECT_EQ(m_settings.value(key),
        QVariantList({"0.00, 0.00, 350.00, 600.00, NO", "351.00, 0.00, 950.00, 600.00, NO",
            "1302.00, 0.00, 320.00, 600.00, YES"}));

    split = open(1002);
    EXPECT_TRUE(m_knowsSizes);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 650, 0}));
    split->setCollapsed("inspector", false);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 330, 320}));
}

TEST_F(IVSplitViewTest, BringsBackAPaneThatWasDraggedAwayAtAUsefulSize)
{
    const auto split = open(1202);
    QWidget *divider = split->handle(1);
    QTest::mousePress(divider, Qt::LeftButton);
    for (const int x : {200, 80, 0})
        QTest::mouseMove(divider, divider->mapFrom(split.get(), QPoint(x, 100)));
    QTest::mouseRelease(divider, Qt::LeftButton);
    EXPECT_TRUE(split->isCollapsed(split->view("sidebar")));
    split->setCollapsed("sidebar", false);
    EXPECT_EQ(split->sizes().first(), 350);
}

TEST_F(IVSplitViewTest, HoldsKeptSizesWithinTheLimits)
{
    struct Case {
        QVariantList kept;
        QList<int> sizes;
    };
    const Case cases[] = {
        {{"0, 0, 50, 600, NO", "51, 0, 500, 600, NO", "552, 0, 650, 600, NO"}, {100, 780, 320}},
        {{"0, 0, 200, 600, NO", "201, 0, 500, 600, NO"}, {200, 680, 320}},
        {{"0, 0, 200, 600, NO", "201, 0"}, {350, 530, 320}},
        {{"0, 0, nan, 600, NO"}, {350, 530, 320}},
    };
    for (const Case &c : cases) {
        m_settings.set(key, c.kept);
        EXPECT_EQ(open(1202)->sizes(), c.sizes);
    }
}

TEST_F(IVSplitViewTest, GivesLargerTextsTheRoomThatNobodyHasChosen)
{
    auto split = open(1202);
    setTextScale(1.2);
    EXPECT_EQ(split->sizes(), (QList<int>{420, 460, 320}));
    split->setCollapsed("inspector", true);
    split = open(1202);
    split->setCollapsed("inspector", false);
    EXPECT_EQ(split->sizes(), (QList<int>{420, 460, 320}));
    setTextScale(1);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 530, 320}));
}

TEST_F(IVSplitViewTest, LeavesOutThePaneThatWouldBeTooNarrow)
{
    QWidget window;
    IVSplitView split(Qt::Horizontal, &window);
    split.addItem(
        {.identifier = "sidebar", .view = new QWidget, .minimum = 100, .preferred = 280, .useful = 180});
    split.addItem({.identifier = "main", .view = new QWidget, .minimum = 180, .isMain = true});
    split.addItem({.identifier = "inspector", .view = new QWidget, .minimum = 295, .preferred = 320});
    split.setAutosaveName("Browser");
    const auto open = [&] {
        QStringList open;
        for (const char *pane : {"sidebar", "inspector"}) {
            if (!split.isCollapsed(split.view(pane)))
                open.append(pane);
        }
        return open.join(' ').toStdString();
    };
    split.resize(1000, 600);
    window.show();
    EXPECT_EQ(open(), "sidebar inspector");
    split.resize(500, 600);
    EXPECT_EQ(open(), "inspector");
    EXPECT_LE(split.minimumSizeHint().width(), 500);
    split.setCollapsed("inspector", true);
    EXPECT_EQ(open(), "sidebar");
    split.setCollapsed("inspector", false);
    EXPECT_EQ(open(), "inspector");
    split.resize(1000, 600);
    EXPECT_EQ(open(), "sidebar inspector");
    EXPECT_EQ(split.sizes().first(), 280);

    // What the user opens has the room.
    split.resize(500, 600);
    split.setCollapsed("sidebar", false);
    EXPECT_EQ(open(), "sidebar");
    split.setCollapsed("sidebar", true);
    EXPECT_EQ(open(), "inspector");
    split.setCollapsed("sidebar", false);
    split.resize(1000, 600);
    EXPECT_EQ(open(), "sidebar inspector");
}

TEST_F(IVSplitViewTest, BringsBackWhatHadNoRoomBeforeARestart)
{
    open(500)->setCollapsed("sidebar", false); // in place of the inspector
    const auto split = open(500);
    EXPECT_EQ(split->sizes().last(), 0);
    EXPECT_GT(split->sizes().first(), 0);
    split->resize(1202, 600);
    EXPECT_EQ(split->sizes(), (QList<int>{350, 530, 320}));
}
