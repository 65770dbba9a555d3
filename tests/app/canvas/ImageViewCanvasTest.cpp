#include "ImageViewCanvas.h"
#include "CollectionGrid.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "IVEditingManager.h"
#include "IVImageCollectionController.h"
#include "ImageIOInitialize.h"
#include "support.h"

#include <array>

#include <QApplication>
#include <QSignalSpy>
#include <QTest>
#include <QWheelEvent>

class ImageViewCanvasTest : public testing::Test {
protected:
    ImageViewCanvasTest() { KXImageIO::ImageIOInitialize(); }

    // Every pixel tells where it is.
    static QImage picture()
    {
        QImage picture(250, 200, QImage::Format_RGB32);
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x)
                picture.setPixelColor(x, y, QColor(x, y, 0));
        }
        return picture;
    }

    std::shared_ptr<IVImage> makeImage(const char *name) const
    {
        picture().save((folder / name).c_str());
        return IVImage::imageWithPath(folder / name);
    }

    TempFolder folder;
    Settings settings{""};
    DisplayPrefs displayPrefs;
    FontsAndColorsPrefs fontsAndColorsPrefs;
    IVEditingManager edits;
    ImageManager images;
};

TEST_F(ImageViewCanvasTest, ShowsAndPicksThePixelsUnderThePointer)
{
    const auto image = makeImage("a.png");
    const auto loaded = image->load();
    ZoomController zoom;
    zoom.setScaleFactor(1);
    ImageViewCanvas canvas(zoom);
    canvas.resize(100, 80);
    canvas.show();
    canvas.setImage(image);
    ASSERT_TRUE(waitFor([&] { return canvas.grab().isNull() || canvas.drawable()->isSharp(); }));

    const auto colorAt = [&](QPoint point) { return canvas.viewport()->grab().toImage().pixelColor(point); };
    for (const QPoint point : {QPoint(0, 0), QPoint(30, 40)}) {
        const auto pixel = canvas.pixelAt(point);
        ASSERT_TRUE(pixel);
        EXPECT_EQ(colorAt(point), QColor(pixel->x(), pixel->y(), 0));
    }

    // It reaches the scroll bars.
    const QPoint corner = canvas.viewport()->rect().bottomRight();
    EXPECT_EQ(canvas.pixelAt(corner), *canvas.pixelAt({0, 0}) + corner);
    EXPECT_EQ(colorAt(corner).blue(), 0);
    EXPECT_NE(colorAt(corner), QColor(Qt::black));

    // The hand takes the picture along.
    const auto held = canvas.pixelAt({30, 40});
    QTest::mousePress(canvas.viewport(), Qt::LeftButton, {}, {30, 40});
    QTest::mouseMove(canvas.viewport(), {50, 45});
    QTest::mouseRelease(canvas.viewport(), Qt::LeftButton, {}, {50, 45});
    EXPECT_EQ(canvas.pixelAt({50, 45}), held);

    // A touch pad moves it by points, whatever the angle it reports.
    const auto scroll = [&](QPoint points) {
        QWheelEvent event({50, 45}, canvas.viewport()->mapToGlobal(QPointF(50, 45)), points, points * 8,
            Qt::NoButton, Qt::NoModifier, Qt::ScrollUpdate, false);
        QApplication::sendEvent(canvas.viewport(), &event);
    };
    scroll({3, -7});
    EXPECT_EQ(canvas.pixelAt({50, 45}), *held + QPoint(-3, 7));
    scroll({-3, 7});

    QSignalSpy picked(&canvas, &ImageViewCanvas::selectedPixelColor);
    canvas.setTool(ImageViewCanvas::Tool::ColorPicker);
    QTest::mouseClick(canvas.viewport(), Qt::LeftButton, {}, {50, 45});
    ASSERT_EQ(picked.size(), 1);
    EXPECT_EQ(picked[0][0].value<QColor>().rgb(), QColor(held->x(), held->y(), 0).rgb());
    EXPECT_EQ(canvas.tool(), ImageViewCanvas::Tool::Hand);
}

TEST_F(ImageViewCanvasTest, KeepsTheCanvasesOfImagesThatStay)
{
    IVImageCollectionController pane;
    pane.resize(1000, 600);
    pane.show();
    const auto a = makeImage("a.png");
    const auto b = makeImage("b.png");
    const auto c = makeImage("c.png");
    const auto canvasOf = [&](const std::shared_ptr<IVImage> &image) -> ImageViewCanvas * {
        for (auto *canvas : pane.findChildren<ImageViewCanvas *>()) {
            if (canvas->image() == image)
                return canvas;
        }
        return nullptr;
    };
    pane.setImages({a, b});
    ASSERT_TRUE(waitFor([&] { return canvasOf(a) && canvasOf(b); }));
    const auto *first = canvasOf(a);
    pane.setImages({a, c});
    ASSERT_TRUE(waitFor([&] { return canvasOf(c) != nullptr; }));
    EXPECT_EQ(canvasOf(a), first);
    EXPECT_EQ(canvasOf(b), nullptr);

    QSignalSpy selected(&pane, &IVImageCollectionController::didSelectImage);
    QTest::mouseClick(canvasOf(a)->viewport(), Qt::LeftButton);
    EXPECT_EQ(selected.size(), 1);
    EXPECT_EQ(pane.selectedImage(), a);

    pane.hide();
    EXPECT_EQ(pane.findChildren<ImageViewCanvas *>().size(), 0);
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
