#pragma once

#include "ImageWindowController.h"

#include "IVObjectsController.h"
#include "IVSidebarViewController.h"
#include "ImageIOInitialize.h"
#include "ProgramUpToThumbnails.h"
#include "fileCommands.h"
#include "support.h"
#include "systemImages.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenuBar>
#include <QNativeGestureEvent>
#include <QPointer>
#include <QPointingDevice>
#include <QScreen>
#include <QSplitter>
#include <QTest>
#include <QToolBar>
#include <QToolButton>
#include <QWheelEvent>

class ImageWindowControllerTest : public TestWithFolder, protected ProgramUpToThumbnails {
protected:
    ImageWindowControllerTest()
    {
        KXImageIO::ImageIOInitialize();
        installSystemImages();
        int width = 10;
        for (const char *name : {"a.png", "b.png", "c.png", "d.png"})
            makePicture(name, {width += 10, 20});
    }
    ~ImageWindowControllerTest() override { delete viewer; }

    // One field, in the inspector.
    QLineEdit *attachTestTab()
    {
        auto *inspector = viewer->findChild<IVSidebarViewController *>();
        auto *field = new QLineEdit;
        inspector->attachTab({"Test", "sb_info", "Test", field,
            [this](const ImageList &, const auto &image) { inspected = image; }});
        inspector->selectTab("Test");
        return field;
    }
    QLineEdit *openInspector()
    {
        QLineEdit *field = attachTestTab();
        actions.run("switchInspector");
        return field;
    }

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
    ImageViewCanvas &canvas() const { return *viewer->findChild<ImageViewCanvas *>(); }
    template <typename Widget> bool showsA() const
    {
        return std::ranges::any_of(viewer->findChildren<Widget *>(), &QWidget::isVisible);
    }
    void closeViewer()
    {
        press(Qt::Key_Escape);
        ASSERT_TRUE(waitFor([&] { return !viewer; }));
    }

    QPointer<ImageWindowController> viewer;
    std::shared_ptr<IVImage> inspected;
};
