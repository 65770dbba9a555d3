// A frame of a map of 1920 x 1080 that is being moved, with 10,000 places in sight: with clusters and
// without.

#include "FontsAndColorsPrefs.h"
#include "GeneralPrefs.h"
#include "IVMapView.h"
#include "MapsPrefs.h"

#include <fstream>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QRandomGenerator>
#include <QTemporaryDir>

namespace {

void panning(benchmark::State &state)
{
    constexpr int zoom = 6;
    IVMapView view;
    view.resize(1920, 1080);
    view.show();
    view.setRegion({positionOf({47, 8}), zoom, {}});

    const QTemporaryDir folder;
    QRandomGenerator random;
    MapPins::Places places;
    for (int i = 0; i < 10'000; ++i) {
        const std::string path = folder.filePath(QString("%1.jpg").arg(i)).toStdString();
        std::ofstream{path};
        const QPointF point(random.bounded(1920.0), random.bounded(1080.0));
        places.append({IVImage::imageWithPath(path), locationAt(view.region().positionAt(point))});
    }
    view.setPins(MapPins(places, state.range(0) ? std::optional(zoom) : std::nullopt));
    while (!view.ground().atlas())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);

    int frame = 0;
    for (auto _ : state) {
        view.setRegion(view.region().movedBy({++frame / 20 % 2 ? 7.0 : -7.0, 0}));
        view.repaint();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(panning)->ArgName("clusters")->Arg(1)->Arg(0)->Iterations(300)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    Settings settings("");
    GeneralPrefs general;
    MapsPrefs maps;
    FontsAndColorsPrefs theme;
    benchmark::RunSpecifiedBenchmarks();
}
