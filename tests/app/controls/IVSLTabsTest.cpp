#include "IVSLTabs.h"
#include "support.h"

#include <QTabBar>
#include <QTest>

TEST(IVSLTabs, StayWhereTheirOwnerRefuses)
{
    IVSLTabs tabs;
    for (const char *name : {"Size", "Format", "Metadata"})
        tabs.addTab(name, new QWidget);
    tabs.shouldSelectTab = [](int index) { return index != 1; };
    auto *bar = tabs.findChild<QTabBar *>();
    for (const auto &[clicked, shown] : {std::pair{1, 0}, {2, 2}}) {
        QTest::mouseClick(bar, Qt::LeftButton, {}, bar->tabRect(clicked).center());
        EXPECT_EQ(tabs.value(), shown);
        EXPECT_EQ(bar->currentIndex(), shown);
    }
}
