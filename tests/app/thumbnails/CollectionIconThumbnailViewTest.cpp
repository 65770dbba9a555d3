#include "CollectionIconThumbnailView.h"
#include "ThumbnailViewsTest.h"

#include <QTest>

using CollectionIconThumbnailViewTest = ThumbnailViewsTest;

TEST_F(CollectionIconThumbnailViewTest, ShowsSlidesAndSharesTheSelection)
{
    CollectionIconThumbnailView view;
    view.setObjectsController(&controller);
    view.setCellSize({180, 150});
    view.resize(420, 200);
    view.show();
    const auto middleOf = [&](int row) { return view.visualRect(view.model()->index(row, 0)).center(); };
    const auto shows = [&](int row, QColor color) {
        const QColor seen = view.viewport()->grab().toImage().pixelColor(middleOf(row));
        return std::abs(seen.red() - color.red()) + std::abs(seen.blue() - color.blue()) < 20;
    };
    EXPECT_TRUE(waitFor([&] { return shows(1, Qt::blue); }));
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, middleOf(1));
    EXPECT_THAT(selected(), testing::ElementsAre("blue"));

    controller.selectImages({image("red")});
    EXPECT_TRUE(waitFor([&] { return view.selectionModel()->isSelected(view.model()->index(5, 0)); }));
    view.scrollImageToVisible(image("red"));
    EXPECT_TRUE(waitFor([&] { return shows(5, Qt::red); }));
}
