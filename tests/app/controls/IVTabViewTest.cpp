#include "IVTabView.h"
#include "icon.h"
#include "support.h"

#include <QTest>

TEST(IVTabView, ShowsThePageOfTheSelectedTab)
{
    IVTabView tabs;
    std::map<QString, QWidget *> pages;
    for (const char *name : {"Metadata", "Adjustements", "Frames"}) {
        pages[name] = new QWidget;
        tabs.addTab(name, icon("sb_info"), name, pages[name]);
    }
    tabs.resize(300, 300);
    tabs.show();
    QStringList selected;
    QObject::connect(&tabs, &IVTabView::tabSelected, &tabs, [&](const QString &tab) { selected += tab; });

    EXPECT_TRUE(pages["Metadata"]->isVisible());
    EXPECT_TRUE(tabs.selectTab("Frames"));
    EXPECT_FALSE(tabs.selectTab("Import"));
    QWidget *middle = tabs.childAt(150, 10);
    QTest::mouseClick(middle, Qt::LeftButton);
    EXPECT_TRUE(pages["Adjustements"]->isVisible());
    QTest::mousePress(middle, Qt::LeftButton);
    QTest::mouseRelease(middle, Qt::LeftButton, {}, {150, 150});
    EXPECT_EQ(tabs.selectedTab(), "Adjustements");

    const std::unique_ptr<QWidget> removed(tabs.removeTab("Adjustements"));
    EXPECT_EQ(removed.get(), pages["Adjustements"]);
    EXPECT_TRUE(pages["Metadata"]->isVisible());
    EXPECT_EQ(selected, QStringList({"Frames", "Adjustements", "Metadata"}));
}
