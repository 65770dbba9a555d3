// Times how fast a picture in a canvas of 1920 x 1200 pixels follows the exposure: set directly, and by its
// slider in the panel, with every block open and the histograms counting. Prints one "name seconds" a line,
// for a frame, on the clock and for all processors together.

#include "CanvasTools.h"
#include "IVAdjustementsSidebarViewController.h"
#include "IVExposureBlockView.h"
#include "ImageIOInitialize.h"
#include "ImageViewCanvas.h"
#include "ProgramUpToCommands.h"
#include "ZoomController.h"

#include <chrono>
#include <ctime>
#include <iostream>
#include <memory>

#include <QApplication>
#include <QKeyEvent>
#include <QSlider>

namespace {

void runUntil(auto condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void timeFrames(const char *name, ImageViewCanvas &canvas, auto setExposure)
{
    constexpr int frames = 100;
    const IVImageDrawable &drawable = *canvas.drawable();
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t processorStart = std::clock();
    for (int i = 1; i <= frames; ++i) {
        bool isTold = false;
        QObject listener;
        QObject::connect(&drawable, &IVImageDrawable::ready, &listener, [&isTold] { isTold = true; });
        setExposure(i);
        runUntil([&] { return isTold; });
        canvas.viewport()->repaint();
        runUntil([&] { return drawable.isSharp(); });
    }
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::cout << name << ' ' << time.count() / frames << '\n'
              << name << "-processors " << double(std::clock() - processorStart) / CLOCKS_PER_SEC / frames
              << '\n';
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    ProgramUpToCommands program;
    const auto image = argc == 2 ? IVImage::imageWithPath(argv[1]) : nullptr;
    const auto request = image ? program.images.loadImage(image) : nullptr;
    runUntil([&] {
        return !image || image->state() == IVImage::State::Loaded || image->state() == IVImage::State::Failed;
    });
    if (!image || !image->picture()) {
        std::cerr << "Name a picture that may be edited\n";
        return 1;
    }

    ZoomController zoom;
    zoom.setMode(ZoomController::Mode::Fit);
    CanvasTools tools;
    ImageViewCanvas canvas(zoom);
    tools.addCanvas(canvas);
    canvas.resize(1920, 1200);
    canvas.show();
    canvas.setImage(image);
    runUntil([&] { return canvas.drawable() && canvas.drawable()->isSharp(); });

    timeFrames("exposure", canvas, [&](int hundredths) {
        using Filters = IVImageStandardFilters;
        auto filters = std::make_shared<Filters>();
        filters->setValue(Filters::Value::Exposure, -hundredths / 100.0);
        filters->setEnabled(Filters::Group::Basic, true);
        image->editingObject().change([&](Edits &changed) { changed.filters = filters; });
    });

    IVAdjustementsSidebarViewController pane("benchmark", tools);
    pane.resize(320, 1900);
    pane.show();
    pane.selectionDidChange(image);
    QSlider *exposure = pane.findChild<IVExposureBlockView *>()->findChildren<QSlider *>().at(2);
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Right, {}); // makes one gesture of it, as a drag does
    QCoreApplication::sendEvent(exposure, &held);
    timeFrames("exposure-panel", canvas, [&](int hundredths) { exposure->setValue(hundredths); });
    image->editingObject().change([](Edits &changed) { changed.filters = nullptr; });
}
