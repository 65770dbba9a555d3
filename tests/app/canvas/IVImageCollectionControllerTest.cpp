#include "IVImageCollectionController.h"
#include "CanvasTest.h"
#include "CollectionGrid.h"

#include <algorithm>
#include <array>

#include <QApplication>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>

class ImagePaneTest : public CanvasTest {
protected:
    ImagePaneTest()
    {
        pane.resize(1000, 600);
        pane.show();
    }

    // Row by row.
    QList<ImageViewCanvas *> canvases() const
    {
        auto canvases = pane.findChildren<ImageViewCanvas *>();
        std::ranges::sort(canvases, {}, [](const QWidget *cell) { return std::pair(cell->y(), cell->x()); });
        return canvases;
    }

    bool comesToShow(const ImageList &expected) const
    {
        return waitFor([&] { return std::ranges::equal(canvases(), expected, {}, &ImageViewCanvas::image); });
    }

    const std::shared_ptr<IVImage> a = makeImage("a.png");
    const std::shared_ptr<IVImage> b = makeImage("b.png");
    const std::shared_ptr<IVImage> c = makeImage("c.png");
    IVImageCollectionController pane;
};

TEST_F(ImagePaneTest, KeepsTheOrderAndTheCanvasesOfImagesThatStay)
{
    const auto d = makeImage("d.png");
    pane.setImages({a, b, c});
    ASSERT_TRUE(comesToShow({a, b, c}));
    const auto *drawable = canvases()[2]->drawable();
    pane.setImages({c, d, a});
    ASSERT_TRUE(comesToShow({a, c, d}));
    EXPECT_EQ(canvases()[1]->drawable(), drawable);
    EXPECT_TRUE(waitFor([&] { return b->state() == IVImage::State::Unloaded; }));

    pane.hide();
    EXPECT_TRUE(canvases().isEmpty());
    pane.show();
    EXPECT_TRUE(comesToShow({a, c, d}));
}

TEST_F(ImagePaneTest, LoadsOnlyWhatFindsRoom)
{
    ImageList all;
    for (int number = 0; number < 10'000; ++number) {
        const auto path = folder / (std::to_string(number) + ".png");
        std::filesystem::create_hard_link(a->path(), path);
        all.append(IVImage::imageWithPath(path));
    }
    pane.setImages(all);
    pane.selectImage(all[12]);
    ASSERT_TRUE(comesToShow(all.first(7) << all[12]));
    pane.selectImage(all[3]);
    ASSERT_TRUE(comesToShow(all.first(8)));
    const auto isInMemory = [](const auto &image) { return image->state() != IVImage::State::Unloaded; };
    EXPECT_TRUE(waitFor([&] { return std::ranges::count_if(all, isInMemory) == 8; }));
}

TEST_F(ImagePaneTest, TellsOnlyOfImagesThatTheUserSelects)
{
    QSignalSpy selected(&pane, &IVImageCollectionController::didSelectImage);
    pane.setImages({a, b});
    pane.selectImage(a);
    pane.selectImage(c);
    ASSERT_TRUE(comesToShow({a, b}));
    QTest::mouseClick(&pane, Qt::LeftButton, {}, {500, 300}); // between the cells
    EXPECT_EQ(pane.selectedImage(), a);
    EXPECT_EQ(selected.size(), 0);

    QTest::mouseClick(canvases()[1]->viewport(), Qt::LeftButton);
    EXPECT_EQ(pane.selectedImage(), b);
    EXPECT_EQ(selected.size(), 1);
}

TEST_F(ImagePaneTest, ZoomsAllFromTheScaleOfTheImageMeant)
{
    const auto large = makeImage("large.png", picture({2000, 1000}));
    pane.setImages({large, a});
    ASSERT_TRUE(comesToShow({large, a}));
    ZoomController &zoom = pane.zoomController();
    pane.selectImage(large);
    zoom.zoomBy(1);
    EXPECT_EQ(zoom.scaleFactor(), 0.25);

    zoom.setMode(ZoomController::Mode::Fit);
    pane.zoomBy(1, canvases()[1]->mapToGlobal(QPointF(200, 300)));
    EXPECT_EQ(zoom.scaleFactor(), 1.5);
    for (const ImageViewCanvas *canvas : canvases()) {
        EXPECT_EQ(*canvas->pixelAt({330, 330}) - *canvas->pixelAt({300, 300}), QPoint(20, 20));
        EXPECT_EQ(canvas->viewport()->size(), canvas->size()) << "no scroll bars";
    }

    // Keys move the selected one.
    const auto other = canvases()[1]->pixelAt({300, 300});
    EXPECT_TRUE(pane.keyScroll(QKeyEvent(QEvent::KeyPress, Qt::Key_Left, Qt::ControlModifier)));
    EXPECT_TRUE(waitFor([&] { return canvases()[0]->pixelAt({0, 0})->x() == 0; }));
    EXPECT_TRUE(pane.keyScroll(QKeyEvent(QEvent::KeyRelease, Qt::Key_Left, {})));
    EXPECT_EQ(canvases()[1]->pixelAt({300, 300}), other);
}

TEST_F(ImagePaneTest, KeepsTheMiddleWhileThePointerIsElsewhere)
{
    const auto large = makeImage("large.png", picture({2000, 1000}));
    pane.setImages({large});
    ASSERT_TRUE(comesToShow({large}));
    CommandTarget commands;
    pane.zoomController().addCommands(commands);
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(canvases()[0], &leave);
    commands.command("actualSize")->run();
    const QPoint middle = *canvases()[0]->pixelAt(canvases()[0]->rect().center());
    EXPECT_LE((middle - QPoint(1000, 500)).manhattanLength(), 2);
}

TEST_F(ImagePaneTest, PicksOneColourInAnyCell)
{
    QSignalSpy picked(&pane.tools(), &CanvasTools::selectedPixelColor);
    pane.setImages({a});
    pane.tools().setTool(CanvasTools::Tool::ColorPicker);
    pane.setImages({a, b});
    ASSERT_TRUE(comesToShow({a, b}));
    QTest::mouseClick(canvases()[1]->viewport(), Qt::LeftButton, {}, {1, 1}); // beside the picture
    EXPECT_TRUE(pane.tools().isToolActive());
    QTest::mouseClick(canvases()[1]->viewport(), Qt::LeftButton, {}, {130, 214});
    ASSERT_EQ(picked.size(), 1);
    EXPECT_EQ(picked[0][0].value<PickedColor>().unadjusted.rgb(), qRgb(10, 20, 0));
    EXPECT_FALSE(pane.tools().isToolActive());
    EXPECT_EQ(canvases()[0]->viewport()->cursor().shape(), Qt::OpenHandCursor);
}

TEST_F(ImagePaneTest, RatesOneImageFromItsMenu)
{
    pane.setImages({a, b});
    ASSERT_TRUE(comesToShow({a, b}));
    QContextMenuEvent event(QContextMenuEvent::Mouse, {10, 10}, {10, 10});
    QApplication::sendEvent(canvases()[0]->viewport(), &event);
    auto *menu = pane.findChild<QMenu *>();
    ASSERT_TRUE(menu);
    pane.setImages({b});
    for (QAction *entry : menu->findChildren<QAction *>()) {
        if (entry->text() == "★★★")
            entry->trigger();
    }
    menu->close();
    EXPECT_EQ(a->knownEdits().rating, 3);
    EXPECT_EQ(b->knownEdits().rating, 0);
}

TEST_F(ImagePaneTest, FollowsAFileThatChanges)
{
    pane.setImages({a});
    ASSERT_TRUE(comesToShow({a}));
    const ImageViewCanvas *canvas = canvases()[0];
    writeFile(a->path(), "no picture");
    a->contentChanged();
    EXPECT_TRUE(waitFor([&] { return canvas->image() == a && !canvas->drawable(); }));
    pane.zoomController().setScaleFactor(1);
    pane.zoomController().zoomBy(1);
    pane.zoomController().zoomBy(1);
    EXPECT_EQ(pane.zoomController().scaleFactor(), 2) << "steps go on without a picture";
    picture({30, 20}).save(a->path().c_str());
    a->contentChanged();
    EXPECT_TRUE(waitFor([&] { return canvas->drawable() && canvas->drawable()->size() == QSize(30, 20); }));
}

TEST(CollectionGrid, FillsTheViewInABalancedWay)
{
    struct Case {
        QSize view;
        int items;
        int columns;
        int rows;
        QSize cellSize;
    };
    const std::array cases{Case{{1000, 600}, 1, 1, 1, {988, 588}}, Case{{1000, 600}, 3, 3, 1, {325, 588}},
        Case{{1000, 600}, 4, 2, 2, {491, 291}}, Case{{1000, 600}, 5, 3, 2, {325, 291}},
        Case{{1000, 600}, 7, 4, 2, {242, 291}}, Case{{1000, 600}, 20, 4, 2, {242, 291}},
        Case{{1200, 300}, 3, 3, 1, {392, 288}}, Case{{300, 800}, 2, 1, 1, {288, 788}},
        Case{{900, 900}, 3, 2, 2, {441, 441}}, Case{{150, 150}, 2, 1, 1, {138, 138}},
        Case{{1000, 12}, 2, 4, 1, {242, 0}}, Case{{0, 0}, 2, 1, 1, {-12, -12}}};
    for (const Case &c : cases) {
        const CollectionGrid grid(c.view, c.items);
        EXPECT_EQ(
            std::tuple(grid.columns, grid.rows, grid.cellSize), std::tuple(c.columns, c.rows, c.cellSize))
            << c.items << " in " << c.view.width() << " x " << c.view.height();
    }
    EXPECT_EQ(CollectionGrid({1000, 600}, 4).cell(3), QRect(503, 303, 491, 291));
}
