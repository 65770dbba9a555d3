// Times what a viewer of 1920 x 1200 pixels waits for: the first sight of a picture, a zoom step, a move of a
// slider. Prints one "name seconds" a line.

#include "DisplayPrefs.h"
#include "IVEditingManager.h"
#include "IVImageDrawable.h"
#include "ImageIOInitialize.h"
#include "ImageManager.h"

#include <algorithm>
#include <chrono>
#include <iostream>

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

// The middle of the picture at a scale.
void paint(IVImageDrawable &drawable, double scale)
{
    static QImage canvas(view, QImage::Format_RGB32);
    QRectF placement(QPointF(), drawable.size() * scale);
    placement.moveCenter(QRectF(canvas.rect()).center());
    QPainter painter(&canvas);
    drawable.paint(painter, placement.toRect(), canvas.rect());
}

void paintUntilSharp(IVImageDrawable &drawable, double scale)
{
    bool isReady = true;
    const auto connection =
        QObject::connect(&drawable, &IVImageDrawable::ready, [&isReady] { isReady = true; });
    waitFor([&] {
        if (std::exchange(isReady, false))
            paint(drawable, scale);
        return drawable.isSharp();
    });
    QObject::disconnect(connection);
}

double scaleToFit(QSize size)
{
    return std::min(double(view.width()) / size.width(), double(view.height()) / size.height());
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    Settings settings;
    const DisplayPrefs display;
    const IVEditingManager edits;
    ImageManager manager;
    const auto image = IVImage::imageWithPath(argv[1]);

    ImageManager::RequestPtr request;
    std::unique_ptr<IVImageDrawable> drawable;
    std::cout << "first-sight " << seconds([&] {
        request = manager.loadImage(image);
        waitFor([&] { return image->state() == IVImage::State::Loaded; });
        drawable = std::make_unique<IVImageDrawable>(image, image->picture());
        paintUntilSharp(*drawable, scaleToFit(drawable->size()));
    }) << '\n';

    constexpr int steps = 20;
    double scale = scaleToFit(drawable->size());
    std::cout << "zoom-step " << seconds([&] {
        for (int i = 0; i < steps; ++i)
            paintUntilSharp(*drawable, scale *= 1.1);
    }) / steps << '\n';
    std::cout << "slider " << seconds([&] {
        for (int i = 1; i <= steps; ++i) {
            image->editingObject().change(
                [i](Edits &edits) { edits.frames[Edits::AllFrames].angle = i / 10.0; });
            waitFor([&] { return !drawable->isSharp() || (paint(*drawable, scale), !drawable->isSharp()); });
            paintUntilSharp(*drawable, scale);
        }
    }) / steps << '\n';
    image->editingObject().change([](Edits &edits) { edits.frames.clear(); });
}
