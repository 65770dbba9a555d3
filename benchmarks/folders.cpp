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

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QTemporaryDir>

namespace {

constexpr int count = 50'000;
using Clock = std::chrono::steady_clock;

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

// How long the event loop was busy at a time.
class LongestTurn {
public:
    LongestTurn()
    {
        const auto loop = QAbstractEventDispatcher::instance();
        QObject::connect(
            loop, &QAbstractEventDispatcher::awake, &m_context, [this] { m_start = Clock::now(); });
        QObject::connect(loop, &QAbstractEventDispatcher::aboutToBlock, &m_context,
            [this] { m_longest = std::max(m_longest, Clock::now() - m_start); });
    }

    double milliseconds() const { return std::chrono::duration<double, std::milli>(m_longest).count(); }

private:
    QObject m_context;
    Clock::time_point m_start = Clock::now();
    Clock::duration m_longest{};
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
    const LongestTurn longest;
    for (auto _ : state) {
        IVObjectsController list;
        list.setDirectories({root.directoryAtPath(folder())});
        runUntil([&] { return list.numberOfVisibleImages() == count; });
    }
    state.counters["longest turn in ms"] = longest.milliseconds();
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
    const LongestTurn longest;
    for (auto _ : state) {
        isSorted = false;
        list.setSortOrder({SortKey::Name, !list.sortOrder().ascending});
        runUntil([&] { return isSorted; });
    }
    state.counters["longest turn in ms"] = longest.milliseconds();
}
BENCHMARK(sorting)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    Settings settings("");
    const BrowserPrefs browserPrefs;
    const DisplayPrefs displayPrefs;
    const IVEditingManager edits;
    const ImageManager images;
    const VolumeTable volumes;
    benchmark::RunSpecifiedBenchmarks();
}
