#include "ImageWindowControllerTest.h"

#include "IVThumbnailCollectionController.h"

#include <QPainter>
#include <QPdfWriter>

namespace {

class ViewerPagesTest : public ImageWindowControllerTest {
protected:
    IVThumbnailCollectionController &openList(const char *tab)
    {
        actions.run("switchInspector");
        viewer->findChild<IVSidebarViewController *>()->selectTab(tab);
        EXPECT_TRUE(waitFor([&] { return showsA<IVThumbnailCollectionController>(); }));
        return *viewer->findChild<IVThumbnailCollectionController *>();
    }
    static bool hasColor(QWidget *widget, QPoint point, QColor color)
    {
        return waitFor([&] { return widget->grab().toImage().pixelColor(point) == color; });
    }
    bool showsColor(QColor color) const { return hasColor(&canvas(), canvas().rect().center(), color); }
    void turnWheel(int notches) const
    {
        QWheelEvent event({5, 5}, {5, 5}, {}, {0, 120 * notches}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(canvas().viewport(), &event);
    }
};

} // namespace

TEST_F(ViewerPagesTest, ShowsTheFrameThatIsPicked)
{
    output("convert -size 300x500 xc:red xc:lime xc:blue " + quoted(folder / "m.tif"));
    open("m.tif");
    IVThumbnailCollectionController &list = openList("Frames");
    EXPECT_TRUE(hasColor(list.viewport(), list.rowRect(1).center(), Qt::green));
    FontsAndColorsPrefs::sharedPrefs().thumbnailBgColor.set(QColor(Qt::darkCyan));
    EXPECT_TRUE(hasColor(list.viewport(), list.rowRect(1).topLeft(), Qt::darkCyan));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.rowRect(1).center());
    EXPECT_TRUE(showsColor(Qt::green));
    EXPECT_EQ(viewer->windowTitle(), "m.tif [2/3]");
    press(Qt::Key_Left);
    ASSERT_TRUE(shows("d.png"));
    EXPECT_TRUE(hasColor(list.viewport(), list.rowRect(0).center() - QPoint(0, 8), Qt::red));
}

TEST_F(ViewerPagesTest, StaysOnItsPageWhenTheFileIsWrittenAnew)
{
    const auto write = [this](const char *pages) {
        output("convert -size 300x500 " + std::string(pages) + ' ' + quoted(folder / "new.tiff") + " && mv "
            + quoted(folder / "new.tiff") + ' ' + quoted(folder / "m.tif"));
    };
    write("xc:red xc:lime xc:blue");
    open("m.tif");
    canvas().drawable()->setFrame(2);
    EXPECT_TRUE(showsColor(Qt::blue));
    write("xc:red xc:lime xc:yellow");
    EXPECT_TRUE(showsColor(Qt::yellow));
    EXPECT_EQ(viewer->windowTitle(), "m.tif [3/3]");
    write("xc:cyan xc:lime");
    EXPECT_TRUE(showsColor(Qt::cyan));
}

TEST_F(ViewerPagesTest, TurnsPagesByWheelAndKeysAndStaysInTheDocument)
{
    {
        QPdfWriter writer((folder / "c2.pdf").c_str());
        QPainter painter(&writer);
        for (int page = 0; page < 12; ++page) {
            if (page > 0)
                writer.newPage();
            painter.fillRect(painter.viewport(), page == 11 ? Qt::blue : Qt::green);
        }
    }
    open("c2.pdf");
    IVThumbnailCollectionController &list = openList("PDFThumbnails");
    turnWheel(-2);
    QTest::keyClick(&canvas(), Qt::Key_PageUp);
    EXPECT_EQ(viewer->windowTitle(), "c2.pdf [2/12]");
    for (int press = 0; press < 15; ++press)
        QTest::keyClick(&canvas(), Qt::Key_PageDown);
    EXPECT_TRUE(showsColor(Qt::blue));
    EXPECT_EQ(viewer->windowTitle(), "c2.pdf [12/12]");
    EXPECT_TRUE(hasColor(list.viewport(), list.rowRect(11).center(), Qt::blue));
}
