#include "KXImageTextFieldCell.h"
#include "icon.h"
#include "support.h"

#include <QListWidget>
#include <QTest>

TEST(KXImageTextFieldCell, ClicksOnTheButtonOfARowDontSelectIt)
{
    QListWidget list;
    for (const char *name : {"Pictures", "Card"}) {
        auto *row = new QListWidgetItem(name, &list);
        row->setData(KXImageTextFieldCell::InfoIconRole, icon("minisearch"));
    }
    KXImageTextFieldCell cell(&list);
    list.setItemDelegate(&cell);
    list.resize(200, 100);
    list.show();
    std::vector<int> clicked;
    QObject::connect(&cell, &KXImageTextFieldCell::infoClicked, &list,
        [&](const QModelIndex &row) { clicked.push_back(row.row()); });

    const QRect card = list.visualItemRect(list.item(1));
    const QPoint button(card.right() - 12, card.center().y());
    const QPoint title(card.left() + 20, card.center().y());
    QWidget *view = list.viewport();
    QTest::mouseClick(view, Qt::LeftButton, {}, button);
    EXPECT_THAT(clicked, testing::ElementsAre(1));
    // Off the button and back again still counts, letting go elsewhere doesn't.
    for (const QPoint &end : {button, title}) {
        QTest::mousePress(view, Qt::LeftButton, {}, button);
        QTest::mouseMove(view, title);
        QTest::mouseRelease(view, Qt::LeftButton, {}, end);
    }
    EXPECT_THAT(clicked, testing::ElementsAre(1, 1));
    EXPECT_TRUE(list.selectedItems().isEmpty());

    QTest::mouseClick(view, Qt::LeftButton, {}, title);
    EXPECT_TRUE(list.item(1)->isSelected());
    EXPECT_EQ(clicked.size(), 2U);
}
