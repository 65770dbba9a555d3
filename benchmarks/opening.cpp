// Times what people wait for after a double click in the browser: the picture, sharp in a viewer window, and
// the steps to its neighbours, at leisure and in a hurry. Prints one "name seconds" a line. Takes a folder
// with some dozen large pictures.

#include "BrowserWindowController.h"
#include "IconThumbnailView.h"
#include "ImageIOInitialize.h"
#include "ImageWindowController.h"
#include "Program.h"
#include "systemImages.h"

#include <chrono>
#include <iostream>

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>

namespace {

void waitFor(auto condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void rest()
{
    QEventLoop loop;
    QTimer::singleShot(1000, &loop, &QEventLoop::quit);
    loop.exec();
}

void time(const char *name, auto work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    std::cout << name << ' '
              << std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() << '\n';
}

void waitUntilSharp(ImageWindowController &viewer)
{
    const auto &canvas = *viewer.findChild<ImageViewCanvas *>();
    waitFor([&] {
        return viewer.isVisible() && viewer.image() == viewer.imageController()->currentImage()
            && canvas.drawable() && canvas.drawable()->isSharp();
    });
}

void doubleClick(IconThumbnailView &thumbnails, int index)
{
    const QPoint point = thumbnails.frameOfCell(index).center();
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
             QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease}) {
        QMouseEvent event(type, point, thumbnails.viewport()->mapToGlobal(point), Qt::LeftButton, {}, {});
        QApplication::sendEvent(thumbnails.viewport(), &event);
    }
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    Program program;
    auto *browser = new BrowserWindowController({program.folders.directoryAtPath(argv[1])});
    browser->show();
    waitFor([&] { return browser->isActiveWindow() && !browser->imageController()->isFilling(); });
    rest(); // for the thumbnails

    ImageWindowController *viewer = nullptr;
    time("double-click", [&] {
        doubleClick(*browser->findChild<IconThumbnailView *>(), 0);
        viewer = ImageWindowController::viewers().last();
        waitUntilSharp(*viewer);
    });
    IVObjectsController &list = *viewer->imageController();
    for (int step = 0; step < 3; ++step) {
        waitFor([&] {
            const auto next = list.neighbourOf(list.currentImage(), 1);
            return next && next->state() == IVImage::State::Loaded;
        });
        time("step", [&] {
            viewer->command("nextImage")->run();
            waitUntilSharp(*viewer);
        });
    }

    // The next one is asked for as soon as one shows.
    rest();
    QElapsedTimer clock;
    clock.start();
    int steps = 0;
    for (; viewer->command("nextImage")->canRun(); ++steps) {
        viewer->command("nextImage")->run();
        waitUntilSharp(*viewer);
    }
    std::cout << "hurried-step " << clock.elapsed() / 1000.0 / steps << '\n';
}
