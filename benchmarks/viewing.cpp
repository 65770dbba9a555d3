// Times what a viewer of 1920 x 1200 pixels waits for: the first sight of a picture, a zoom step, a move of a
// slider. With more files it also steps 200 times through all of them and tells what memory that leaves
// behind. Prints one "name value" a line, in seconds and megabytes.

#include "IVImageDrawable.h"
#include "ImageIOInitialize.h"
#include "ProgramUpToImages.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fstream>
#include <iostream>
#include <unistd.h>

#include <QGuiApplication>
#include <QPainter>

namespace {

constexpr QSize view(1920, 1200);

double seconds(auto work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void waitFor(auto condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// A failed picture ends the wait as well, as it would never become loaded. The exception ends the
// program through main's handler.
void waitUntilLoaded(const IVImage &image)
{
    waitFor(
        [&] { return image.state() == IVImage::State::Loaded || image.state() == IVImage::State::Failed; });
    if (image.state() == IVImage::State::Failed)
        throw std::runtime_error(image.path().string() + " can't be loaded");
}

// The middle of the picture at a scale.
void paint(IVImageDrawable &drawable, double scale)
{
    // One canvas for all paints, so its memory is asked for only once, within the first sight.
    static QImage canvas(view, QImage::Format_RGB32);
    QRectF placement(QPointF(), drawable.size() * scale);
    // What is larger than the view hangs over on all sides: 6000 x 4000 at scale 1 is placed at
    // -2040, -1400, and only the canvas's rectangle is asked for.
    placement.moveCenter(QRectF(canvas.rect()).center());
    QPainter painter(&canvas);
    drawable.paint(painter, placement.toRect(), canvas.rect());
}

void paintUntilSharp(IVImageDrawable &drawable, double scale)
{
    // True at the start, so that the first paint doesn't wait for a signal.
    bool isReady = true;
    const auto connection =
        QObject::connect(&drawable, &IVImageDrawable::ready, [&isReady] { isReady = true; });
    waitFor([&] {
        // Reset before painting, not after, so that a signal that comes during the paint leads to
        // another one.
        if (std::exchange(isReady, false))
            paint(drawable, scale);
        return drawable.isSharp();
    });
    // The connection refers to a local variable and has to go before it.
    QObject::disconnect(connection);
}

// What belongs to this program, without files.
double megabytes()
{
    // Resident minus shared pages: 60,000 and 20,000 pages of 4096 bytes give 163.84 MB.
    double all = 0;
    double resident = 0;
    double shared = 0;
    std::ifstream("/proc/self/statm") >> all >> resident >> shared;
    return (resident - shared) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

void stepThrough(ImageManager &manager, const ImageList &images)
{
    ImageManager::RequestPtr current;
    ImageManager::RequestPtr next;
    for (int step = 0; step < 200; ++step) {
        const auto &image = images[step % images.size()];
        // Assigned while next still holds the request for this same picture from the step before,
        // so there is no moment without one. With three pictures, step 2 shows the third and asks
        // for the first.
        current = manager.loadImage(image);
        next = manager.preloadImage(images[(step + 1) % images.size()]);
        // Only every fourth picture is waited for and painted; the others are left behind at once,
        // as by someone in a hurry, even if they are still loading.
        if (step % 4 != 0)
            continue;
        waitUntilLoaded(*image);
        IVImageDrawable drawable(image, image->picture());
        paintUntilSharp(drawable, 0.3);
    }
}

ImageList imagesAt(const std::vector<std::string> &paths)
{
    ImageList images;
    for (const std::string &path : paths) {
        images.append(IVImage::imageWithPath(path));
        // The path may lead to no picture, and everything after this relies on having one.
        if (!images.last())
            throw std::runtime_error(path + " is missing");
    }
    if (images.isEmpty())
        throw std::runtime_error("Name one picture, or several");
    return images;
}

// The smaller ratio, so that both sides fit: 6000 x 4000 gives the lesser of 0.32 and 0.3.
// Pictures smaller than the view get more than 1.
double scaleToFit(QSize size)
{
    return std::min(double(view.width()) / size.width(), double(view.height()) / size.height());
}

} // namespace

int main(int argc, char **argv)
try {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    ProgramUpToImages program;
    const ImageList images = imagesAt({argv + 1, argv + argc});
    const auto image = images.first();

    // Outside the first measurement because zoom and slider go on with the same picture.
    ImageManager::RequestPtr request;
    std::unique_ptr<IVImageDrawable> drawable;
    std::cout << "first-sight " << seconds([&] {
        request = program.images.loadImage(image);
        waitUntilLoaded(*image);
        drawable = std::make_unique<IVImageDrawable>(image, image->picture());
        paintUntilSharp(*drawable, scaleToFit(drawable->size()));
    }) << '\n';

    // From the whole picture to its actual size, whatever that is.
    constexpr int steps = 20;
    const double fitted = scaleToFit(drawable->size());
    double scale = fitted;
    std::cout << "zoom-step " << seconds([&] {
        // Equal ratios rather than equal differences: from 0.3 the scales are 0.319 at first,
        // 0.548 after ten steps and 1 at the end. The last one stays in scale for the slider.
        for (int i = 1; i <= steps; ++i)
            paintUntilSharp(*drawable, scale = std::pow(fitted, 1 - double(i) / steps));
    }) / steps << '\n';
    std::cout << "slider " << seconds([&] {
        for (int i = 1; i <= steps; ++i) {
            image->editingObject().change(
                [i](Edits &edits) { edits.frames[Edits::AllFrames].angle = i / 10.0; });
            // The change may reach the drawable later. Until it is no longer sharp, or a paint
            // makes it so, paintUntilSharp could return with the picture from before the change.
            waitFor([&] { return !drawable->isSharp() || (paint(*drawable, scale), !drawable->isSharp()); });
            paintUntilSharp(*drawable, scale);
        }
    }) / steps << '\n';
    // Takes the angle back, so that the steps below load the picture without edits.
    image->editingObject().change([](Edits &edits) { edits.frames.clear(); });

    if (images.size() == 1)
        return 0;
    // Otherwise the first picture would be held through all rounds and count as memory left
    // behind.
    drawable.reset();
    request.reset();
    // Three rounds show whether the memory settles or keeps growing.
    for (int round = 0; round < 3; ++round) {
        stepThrough(program.images, images);
        QEventLoop rest; // pictures are freed in the background
        QTimer::singleShot(3000, &rest, &QEventLoop::quit);
        rest.exec();
        std::cout << "memory " << megabytes() << '\n';
    }
} catch (const std::runtime_error &error) {
    std::cerr << error.what() << '\n';
    return 1;
}
