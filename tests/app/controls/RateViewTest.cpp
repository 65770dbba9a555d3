#include "RateView.h"
#include "RateDelegate.h"
#include "support.h"

#include <QStandardItemModel>
#include <QTableView>
#include <QTest>

TEST(RateViewCell, TellsTheRatingOfAPlace)
{
    const RateViewCell cell;
    const QRect bounds(0, 0, 140, 20);
    const std::pair<int, std::optional<int>> places[] = {
        {9, std::nullopt}, {12, 0}, {20, 1}, {31, 2}, {109, 5}, {111, std::nullopt}};
    for (const auto &[x, rating] : places)
        EXPECT_EQ(cell.ratingAt(bounds, {x, 10}), rating) << x;
    EXPECT_EQ(cell.ratingAt(bounds, {20, 1}), std::nullopt);
}

TEST(RateView, KeepsTheLastStarOfADrag)
{
    RateView view;
    view.resize(view.sizeHint());
    std::vector<int> ratings;
    QObject::connect(&view, &RateView::rated, &view, [&](int rating) { ratings.push_back(rating); });
    QTest::mousePress(&view, Qt::LeftButton, {}, {10, 9});
    QTest::mouseMove(&view, {65, 9});
    QTest::mouseMove(&view, {65, 50});
    EXPECT_TRUE(ratings.empty());
    QTest::mouseRelease(&view, Qt::LeftButton, {}, {65, 50});
    EXPECT_THAT(ratings, testing::ElementsAre(4));
    EXPECT_EQ(view.rating(), 4);
}

TEST(RateDelegate, RatesOnlySelectedRows)
{
    QStandardItemModel model(2, 2);
    QTableView table;
    table.setModel(&model);
    RateDelegate delegate(&table);
    table.setItemDelegateForColumn(1, &delegate);
    table.resize(400, 200);
    table.show();

    const QRect cell = table.visualRect(model.index(1, 1));
    const QPoint star(cell.x() + 10 + 2 * 21 + 4, cell.center().y());
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, star);
    QTest::mouseDClick(table.viewport(), Qt::LeftButton, {}, star);
    QTest::mouseClick(table.viewport(), Qt::LeftButton, Qt::ShiftModifier, star);
    EXPECT_FALSE(model.index(1, 1).data().isValid());
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, star);
    EXPECT_EQ(model.index(1, 1).data(), 3);
    EXPECT_EQ(table.selectionModel()->selectedIndexes(), QModelIndexList{model.index(1, 1)});
    // A column of something else at the same place is none of its business.
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, table.visualRect(model.index(0, 0)).center());
    EXPECT_FALSE(model.index(0, 0).data().isValid());
    EXPECT_EQ(table.selectionModel()->selectedIndexes(), QModelIndexList{model.index(0, 0)});
}
