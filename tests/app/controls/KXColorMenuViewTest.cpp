#include "KXColorMenuView.h"
#include "support.h"

#include <QMenu>
#include <QTest>

TEST(KXColorMenuView, KnowsTheKeysOfTheLabels)
{
    const std::pair<char, int> keys[] = {{'0', 0}, {'1', 6}, {'4', 2}, {'7', 1}, {'8', 0}, {'a', 0}};
    for (const auto &[key, label] : keys)
        EXPECT_EQ(KXColorMenuView::colorLabelFromKey(key), label) << key;
    EXPECT_EQ(KXColorMenuView::keyFromColorLabel(2), '4');
    EXPECT_EQ(KXColorMenuView::keyFromColorLabel(9), '0');
}

TEST(KXColorMenuView, AddsOrRemovesTheColorUnderThePointer)
{
    using KXFinderLabel::Operation;
    QMenu menu;
    KXColorMenuView *view = KXColorMenuView::addTo(menu);
    view->setColorTags({{"Red", 6}, {"Blue", 4}});
    std::vector<std::pair<int, Operation>> choices;
    QObject::connect(view, &KXColorMenuView::chosen, &menu,
        [&](int label, Operation operation) { choices.emplace_back(label, operation); });

    const QRect row = view->contentsRect();
    for (const int place : {0, 1, 4}) {
        menu.popup({});
        QTest::mouseClick(view, Qt::LeftButton, {}, row.topLeft() + QPoint(10 + place * 20, 10));
        EXPECT_FALSE(menu.isVisible());
    }
    EXPECT_THAT(choices,
        testing::ElementsAre(
            std::pair(0, Operation::Add), std::pair(6, Operation::Remove), std::pair(2, Operation::Add)));
}
