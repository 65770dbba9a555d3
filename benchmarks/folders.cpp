// How soon a folder of 50,000 pictures is listed and sorted, and how long the main thread is held up by it.

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "IVObjectsController.h"
#include "VolumeTable.h"

#include <algorithm>
#include <chrono>
#include <fstream>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

namespace {

constexpr int count = 50'000;
using Clock = std::chrono::steady_clock;

double milliseconds(Clock::duration duration)
{
    return std::chrono::duration<double, std::milli>(duration).count();
}

const std::filesystem::path &folder()
{
    static const QTemporaryDir temporary;
    static const std::filesystem::path path = [] {
        std::filesystem::path path = temporary.path().toStdString();
        for (int i = 0; i < count; ++i)
            std::ofstream(path / ("IMG_" + std::to_string(i * 7919 % count) + ".jpg"));
        return path;
    }();
    return path;
}

// Knows how long the main thread was busy at a time.
class TimedApplication : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        const auto start = Clock::now();
        const bool result = QApplication::notify(receiver, event);
        longest = std::max(longest, milliseconds(Clock::now() - start));
        return result;
    }

    static inline double longest = 0; // milliseconds
};

void runUntil(const auto &condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void listing(benchmark::State &state)
{
    folder();
    IVDirectoryRoot root;
    double leaving = 0;
    TimedApplication::longest = 0;
    for (auto _ : state) {
        IVObjectsController list;
        list.setDirectories({root.directoryAtPath(folder())});
        runUntil([&] { return list.numberOfVisibleImages() == count; });
        const auto start = Clock::now();
        list.setDirectories({});
        leaving = std::max(leaving, milliseconds(Clock::now() - start));
    }
    state.counters["leaving in ms"] = leaving;
    state.counters["longest event in ms"] = TimedApplication::longest;
}
BENCHMARK(listing)->Unit(benchmark::kMillisecond)->UseRealTime();

void sorting(benchmark::State &state)
{
    IVDirectoryRoot root;
    IVObjectsController list;
    list.setDirectories({root.directoryAtPath(folder())});
    runUntil([&] { return list.numberOfVisibleImages() == count; });
    bool isSorted = false;
    QObject::connect(&list, &IVObjectsController::orderChanged, &list, [&] { isSorted = true; });
    TimedApplication::longest = 0;
    for (auto _ : state) {
        isSorted = false;
        list.setSortOrder({SortKey::Name, !list.sortOrder().ascending});
        runUntil([&] { return isSorted; });
    }
    state.counters["longest event in ms"] = TimedApplication::longest;
}
BENCHMARK(sorting)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const TimedApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    Settings settings("");
    const BrowserPrefs browserPrefs;
    const DisplayPrefs displayPrefs;
    const IVEditingManager edits;
    const ImageManager images;
    const VolumeTable volumes;
    benchmark::RunSpecifiedBenchmarks();
}
