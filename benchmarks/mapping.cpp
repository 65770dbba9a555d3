// A map of 1920 x 1080 with 10,000 pictures: a frame while it is being moved, with clusters and without. Then
// how long the windows stand still at most while all pictures get a place, and while that is taken back.

#include "IVMapView.h"
#include "IVMapViewController.h"
#include "ProgramUpToCommands.h"

#include <ctime>
#include <fstream>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QRandomGenerator>
#include <QTemporaryDir>

namespace {

constexpr QSize screen(1920, 1080);

// By the processor's time, since others may be using the machine.
class TimedApplication : public QApplication {
public:
    using QApplication::QApplication;

    // placing sets this back to 0 before each piece of work and reads it afterwards, so it holds
    // the longest event of that piece alone.
    double longestEvent = 0; // seconds

private:
    // The clock of the calling thread: it stands still while the thread sleeps or is displaced,
    // and work in other threads doesn't show in it.
    static double now()
    {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    }
    // Events that Qt delivers pass through here, so the maximum is the longest time the windows
    // can't react. An event sent while another is handled counts within the outer one too.
    bool notify(QObject *receiver, QEvent *event) override
    {
        const double start = now();
        const bool result = QApplication::notify(receiver, event);
        longestEvent = std::max(longestEvent, now() - start);
        return result;
    }
};

ImageList pictures()
{
    // Static, so that the files outlast the call and a second benchmark gets the same paths. The
    // folder goes when the program ends.
    static const QTemporaryDir folder;
    ImageList images;
    for (int i = 0; i < 10'000; ++i) {
        const std::string path = folder.filePath(QString("%1.jpg").arg(i)).toStdString();
        std::ofstream{path};
        images.append(IVImage::imageWithPath(path));
    }
    return images;
}

void waitFor(auto condition)
{
    // Sleeps until an event comes and looks again only then, so the condition has to come true
    // through something that also wakes the event loop.
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void panning(benchmark::State &state)
{
    constexpr int zoom = 6;
    IVMapView view;
    view.resize(screen);
    view.show();
    view.setRegion({positionOf({47, 8}), zoom, {}});

    QRandomGenerator random;
    MapPins::Places places;
    // A default-constructed generator has a fixed seed, so each run scatters the pictures alike.
    // The points lie within the view, whose region must therefore be set before.
    for (const auto &image : pictures()) {
        const QPointF point(random.bounded(1920.0), random.bounded(1080.0));
        places.append({image, locationAt(view.region().positionAt(point))});
    }
    view.setPins(MapPins(places, state.range(0) ? std::optional(zoom) : std::nullopt));
    waitFor([&] { return view.ground().atlas(); });

    int frame = 0;
    for (auto _ : state) {
        // Frames 1 to 19 go by -7, frames 20 to 39 by 7, 40 to 59 by -7 again: the map swings over
        // some 140 pixels and the pins stay near the view.
        view.setRegion(view.region().movedBy({++frame / 20 % 2 ? 7.0 : -7.0, 0}));
        view.repaint();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(panning)->ArgName("clusters")->Arg(1)->Arg(0)->Iterations(300)->Unit(benchmark::kMillisecond);

void placing(benchmark::State &state)
{
    IVObjectsController list;
    list.setImages(pictures());
    IVMapViewController pane(list);
    pane.resize(screen);
    pane.setActive(true);
    pane.show();
    waitFor([&] { return list.numberOfVisibleImages() == 10'000; });
    list.selectAll();
    pane.selectionDidChange();

    auto &application = *static_cast<TimedApplication *>(qApp);
    const auto time = [&](auto work, bool givesPins) {
        application.longestEvent = 0;
        // Queued, so that the work runs as an event and passes through notify. Called directly, it
        // would escape the measurement.
        QMetaObject::invokeMethod(&pane, work, Qt::QueuedConnection);
        // With givesPins this waits until there are pins, without it until there are none.
        waitFor([&] { return pane.mapView().pins().pins().isEmpty() != givesPins; });
        IVEditingManager::defaultEditingManager().saveChanges();
        return application.longestEvent;
    };
    for (auto _ : state) {
        // The time reported is the longest event, not the whole wait. The undo takes the pins away
        // again, so the next iteration starts without any.
        state.SetIterationTime(time([&] { pane.addPin(); }, true));
        state.counters["undo in ms"] =
            1000 * time([] { IVUndoManager::sharedUndoManager().undoManager().undo(); }, false);
    }
}
BENCHMARK(placing)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    // Qt chooses its platform when the application is constructed, so this has to come first.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    TimedApplication application(argc, argv);
    const ProgramUpToCommands program;
    benchmark::RunSpecifiedBenchmarks();
}
