// Times what people wait for in a viewer window: the first picture of a folder, sharp on screen, and the step
// to its neighbour. Prints one "name seconds" a line. Takes a picture whose folder holds a few large ones.

#include "ActionRouter.h"
#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "IVObjectsController.h"
#include "IVUndoManager.h"
#include "ImageIOInitialize.h"
#include "ImageManager.h"
#include "ImageSorting.h"
#include "ImageWindowController.h"
#include "VolumeTable.h"
#include "systemImages.h"

#include <chrono>
#include <iostream>

#include <QApplication>

namespace {

struct Program {
    Settings settings{""};
    BrowserPrefs browserPrefs;
    DisplayPrefs displayPrefs;
    FontsAndColorsPrefs fontsAndColorsPrefs;
    ImageSorting sorting;
    ActionRouter actions;
    VolumeTable volumes;
    IVEditingManager edits;
    ImageManager images;
    IVDirectoryRoot folders;
    IVUndoManager undo;
};

void waitFor(auto condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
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

} // namespace

int main(int argc, char **argv)
{
    const QApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    const Program program;
    ImageWindowController *viewer = nullptr;
    time("open", [&] {
        viewer = ImageWindowController::viewerWithPath(argv[1]);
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
    delete viewer;
}
