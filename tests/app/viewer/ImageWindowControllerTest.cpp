#include "ImageWindowController.h"

#include "ActionRouter.h"
#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "GeneralPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "IVObjectsController.h"
#include "IVSidebarViewController.h"
#include "IVUndoManager.h"
#include "ImageIOInitialize.h"
#include "ImageManager.h"
#include "ImageSorting.h"
#include "VolumeTable.h"
#include "support.h"

#include <QApplication>
#include <QNativeGestureEvent>
#include <QPointer>
#include <QPointingDevice>
#include <QTest>
#include <QWheelEvent>

namespace fs = std::filesystem;

class ImageWindowControllerTest : public testing::Test {
protected:
    ImageWindowControllerTest()
    {
        KXImageIO::ImageIOInitialize();
        int width = 10;
        for (const char *name : {"a.png", "b.png", "c.png", "d.png"})
            makePicture(name, {width += 10, 20});
    }
    ~ImageWindowControllerTest() override { delete viewer; }

    void makePicture(const char *name, QSize size) const
    {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.save((folder / name).c_str());
    }

    void open(const char *name)
    {
        viewer = ImageWindowController::viewerWithPath(folder / name);
        ASSERT_TRUE(viewer);
        ASSERT_TRUE(shows(name));
        ASSERT_TRUE(waitFor([&] { return viewer->isActiveWindow(); })); // else no command is for it
        ASSERT_TRUE(waitFor([&] { return viewer->imageController()->numberOfVisibleImages() >= 4; }));
    }
    bool shows(const char *name) const
    {
        return waitFor([&] { return viewer && viewer->image() && viewer->image()->name() == name; });
    }
    void press(int key) const { QTest::keyClick(viewer, Qt::Key(key)); }

    TempFolder folder;
    Settings settings{""};
    ImageSorting sorting;
    GeneralPrefs generalPrefs;
    BrowserPrefs browserPrefs;
    DisplayPrefs displayPrefs;
    FontsAndColorsPrefs fontsAndColorsPrefs;
    ActionRouter actions;
    VolumeTable volumes;
    IVEditingManager edits;
    ImageManager images;
    IVDirectoryRoot root;
    IVUndoManager undo;
    QPointer<ImageWindowController> viewer;
};

TEST_F(ImageWindowControllerTest, StepsThroughTheFolder)
{
    open("b.png");
    press(Qt::Key_Right);
    EXPECT_TRUE(shows("c.png"));
    press(Qt::Key_PageDown);
    press(Qt::Key_Down);
    EXPECT_TRUE(shows("d.png"));
    press(Qt::Key_Right); // there is none
    press(Qt::Key_Left);
    EXPECT_TRUE(shows("c.png"));
    displayPrefs.loopImages.set(true);
    press(Qt::Key_Right);
    press(Qt::Key_Right);
    EXPECT_TRUE(shows("a.png"));

    // One window serves all.
    EXPECT_EQ(ImageWindowController::viewerWithPath(folder / "d.png"), viewer);
    EXPECT_TRUE(shows("d.png"));
    EXPECT_EQ(ImageWindowController::viewerWithPath(folder / "none.png"), nullptr);
    press(Qt::Key_Escape);
    EXPECT_TRUE(waitFor([&] { return !viewer; }));
}

TEST_F(ImageWindowControllerTest, ShowsOrPassesDamagedPictures)
{
    writeFile(folder / "b.png", "no picture");
    open("c.png");
    press(Qt::Key_Left);
    EXPECT_TRUE(shows("b.png"));
    EXPECT_FALSE(viewer->grab().isNull());
    press(Qt::Key_Right);
    EXPECT_TRUE(shows("c.png"));

    browserPrefs.hideUnknownImages.set(true);
    press(Qt::Key_Left);
    EXPECT_TRUE(shows("a.png"));
    press(Qt::Key_Right);
    EXPECT_TRUE(shows("c.png"));
}

TEST_F(ImageWindowControllerTest, LeavesForTheBrowserBeforeTheImageHasArrived)
{
    std::shared_ptr<IVImage> told;
    ImageWindowController::openBrowser = [&](const auto &image) { told = image; };
    viewer = ImageWindowController::viewerWithPath(folder / "a.png");
    ASSERT_FALSE(viewer->image());
    press(Qt::Key_Space);
    press(Qt::Key_Return);
    ImageWindowController::openBrowser = nullptr;
    ASSERT_TRUE(told);
    EXPECT_EQ(told->name(), "a.png");
}

TEST_F(ImageWindowControllerTest, FollowsTheFolder)
{
    open("c.png");
    fs::remove(folder / "c.png");
    EXPECT_TRUE(shows("d.png"));
    makePicture("d.png", {300, 10});
    EXPECT_TRUE(waitFor(
        [&] { return viewer->findChild<ImageViewCanvas *>()->drawable()->size() == QSize(300, 10); }));
    for (const char *name : {"a.png", "b.png", "d.png"})
        fs::remove(folder / name);
    EXPECT_TRUE(waitFor([&] { return !viewer; }));
}

TEST_F(ImageWindowControllerTest, TrashesTheImageOnScreen)
{
    settings.set("MoveToTrashAlertSuppress", true);
    open("b.png");
    actions.run("moveToTrash");
    EXPECT_FALSE(fs::exists(folder / "b.png"));
    EXPECT_TRUE(shows("c.png"));
    undo.undoManager().undo();
    EXPECT_TRUE(fs::exists(folder / "b.png"));
}

TEST_F(ImageWindowControllerTest, MakesRoomForTheInspector)
{
    std::shared_ptr<IVImage> told;
    IVSidebarViewController::panels = {{"Test", "sb_info", "Test", [&](const QString &) {
                                            return IVSidebarViewController::Panel{new QWidget,
                                                [&](const ImageList &, const auto &image) { told = image; }};
                                        }}};
    open("a.png");
    const auto *canvas = viewer->findChild<ImageViewCanvas *>();
    const QSize size = canvas->size();
    const int width = viewer->width();
    actions.run("switchInspector");
    EXPECT_TRUE(waitFor([&] { return told == viewer->image(); }));
    EXPECT_EQ(canvas->size(), size);
    EXPECT_GE(viewer->width(), width + 295);
    actions.run("switchInspector");
    EXPECT_EQ(viewer->width(), width);
    IVSidebarViewController::panels.clear();
}

TEST_F(ImageWindowControllerTest, FitsTheWindowOnlyWhenAsked)
{
    makePicture("a.png", {400, 350});
    makePicture("b.png", {500, 310});
    open("a.png");
    const auto *canvas = viewer->findChild<ImageViewCanvas *>();
    EXPECT_EQ(canvas->height(), 350);
    actions.run("toggleFullScreen");
    press(Qt::Key_Right);
    ASSERT_TRUE(shows("b.png"));
    actions.run("toggleFullScreen");
    EXPECT_EQ(canvas->height(), 310);

    displayPrefs.resizeWindowToImageSize.set(false);
    viewer->resize(650, 600);
    actions.run("rotateLeft");
    press(Qt::Key_Left);
    ASSERT_TRUE(shows("a.png"));
    EXPECT_EQ(viewer->size(), QSize(650, 600));
    press(Qt::Key_Escape);
    ASSERT_TRUE(waitFor([&] { return !viewer; }));
    open("b.png");
    EXPECT_EQ(viewer->size(), QSize(650, 600));
}

// The next one is on its way, but the user sees the last one.
TEST_F(ImageWindowControllerTest, EditsTheImageOnScreen)
{
    open("a.png");
    const auto seen = viewer->image();
    displayPrefs.loopImages.set(true);
    press(Qt::Key_PageDown);
    ASSERT_EQ(viewer->image(), seen);
    actions.run("setRating4");
    EXPECT_EQ(seen->edits().rating, 4);
    EXPECT_EQ(viewer->imageController()->currentImage()->edits().rating, 0);
}

TEST_F(ImageWindowControllerTest, TurnsOneImageForEachTurnOfTheWheel)
{
    open("a.png");
    const auto turn = [&](quint64 time, int delta) {
        const QPointF middle = viewer->rect().center();
        QWheelEvent event(middle, viewer->mapToGlobal(middle), {}, {0, delta}, Qt::NoButton, Qt::NoModifier,
            Qt::NoScrollPhase, false);
        event.setTimestamp(time);
        QApplication::sendEvent(viewer, &event);
        return viewer->imageController()->currentImage()->name().front().toLatin1();
    };
    EXPECT_EQ(turn(1000, -120), 'b');
    EXPECT_EQ(turn(1200, -120), 'b');
    EXPECT_EQ(turn(1500, -120), 'c');
    EXPECT_EQ(turn(1600, -120), 'c');
    EXPECT_EQ(turn(1900, -120), 'd'); // who goes on turning moves on
    EXPECT_EQ(turn(2500, 60), 'd');
    EXPECT_EQ(turn(2510, 60), 'c');
}

TEST_F(ImageWindowControllerTest, TurnsPicturesByGestures)
{
    open("a.png");
    const auto gesture = [&](Qt::NativeGestureType type, double value, QPointF delta = {}) {
        const QPointF middle = viewer->rect().center();
        QNativeGestureEvent event(
            type, QPointingDevice::primaryPointingDevice(), 2, middle, middle, middle, value, delta);
        QApplication::sendEvent(viewer, &event);
    };
    const auto rotate = [&](double degrees) {
        gesture(Qt::BeginNativeGesture, 0);
        for (int i = 0; i < 10; ++i)
            gesture(Qt::RotateNativeGesture, degrees / 10);
        gesture(Qt::EndNativeGesture, 0);
        return viewer->image()->edits().frame(0).orientation.value_or(1);
    };
    EXPECT_EQ(rotate(40), 1);
    EXPECT_EQ(rotate(60), 6);
    EXPECT_EQ(rotate(-100), 1);

    actions.run("actualSize");
    gesture(Qt::BeginNativeGesture, 0);
    for (int i = 0; i < 5; ++i)
        gesture(Qt::ZoomNativeGesture, 0.05);
    const auto *canvas = viewer->findChild<ImageViewCanvas *>();
    const QPointF middle = canvas->rect().center();
    EXPECT_EQ(*canvas->pixelAt(middle + QPointF(10, 10)) - *canvas->pixelAt(middle), QPoint(5, 5));

    const auto swipe = [&](QPointF distance) {
        gesture(Qt::BeginNativeGesture, 0);
        gesture(Qt::PanNativeGesture, 0, distance / 2);
        gesture(Qt::PanNativeGesture, 0, distance / 2);
        gesture(Qt::EndNativeGesture, 0);
    };
    swipe({90, 10});
    EXPECT_TRUE(shows("b.png"));
    swipe({5, 5});
    swipe({-10, -90});
    EXPECT_TRUE(shows("a.png"));
}
