// How soon a smart folder shows the hits that it knows, and what its walks cost beside that of `find`: over
// 100,000 pictures among a million files. An argument gives another number of folders than 5,000.

#include "ExtendedAttributes.h"
#include "IVSpotlightDirectory.h"
#include "smartFolderOptions.h"
#include "wholeProgram.h"

#include <chrono>
#include <fstream>

#include <QApplication>
#include <QProcess>

namespace fs = std::filesystem;

namespace {

constexpr int picturesInFolder = 20;
constexpr int othersInFolder = 180;
// With 20 + 180 files in each, 5000 folders make 100,000 pictures among a million files.
int folderCount = 5000;

fs::path top()
{
    return home() / "files";
}

// One picture in each folder has five stars.
void makeFiles(int argc, char **argv)
{
    if (argc > 1)
        folderCount = atoi(argv[1]);
    const std::string picture = smallPicture();
    for (int number = 0; number < folderCount; ++number) {
        // No directory gets more than 70 subdirectories: number 143 becomes 2/143, and 5000
        // folders need 72 parents.
        const fs::path folder = top() / std::to_string(number / 70) / std::to_string(number);
        fs::create_directories(folder);
        for (int i = 0; i < picturesInFolder; ++i)
            std::ofstream(folder / (std::to_string(i) + ".jpg")) << picture;
        for (int i = 0; i < othersInFolder; ++i)
            std::ofstream(folder / (std::to_string(i) + ".txt"));
        // Exactly one hit a folder. The walk counts on that, as it waits for folderCount images.
        ExtendedAttributes(folder / "0.jpg").setValue(AttributeNames::rating, 5.0);
    }
}

// First and second walk are this same function. What sets them apart is only that the first is
// registered, and so run, before the other.
void walk(benchmark::State &state)
{
    const auto best = IVSpotlightController::shared().searches().entryNamed("5 Stars");
    best->setInfoDictFromOptions(
        {{"ratingEnabled", true}, {"rating", 5}, {"scopeOp", smartFolderOptions::folderScope},
            {"folders", QVariantList{QString::fromStdString(top())}}});
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        const auto scan = best->scan();
        // Hits arrive while events are handled. This loop ends only when each folder has given its
        // one.
        while (best->images().size() < folderCount)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // Set anew in each iteration, so the second walk shows the value of its last one.
        state.counters["all hits after ms"] =
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        // The benchmark's own time runs on to here, when the folder says it is complete, and so
        // covers the rest of the walk after the last hit.
        while (best->state() != FolderState::Complete)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

void find(benchmark::State &state)
{
    // Asking for the time of change makes find look at the status of each file, not just at its
    // name. The output goes to /dev/null, so no terminal slows it down.
    for (auto _ : state)
        QProcess::execute("find", {QString::fromStdString(top()), "-fprintf", "/dev/null", "%C@"});
}

// One iteration, because a second one would no longer be a first walk.
BENCHMARK(walk)->Name("first walk")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(walk)->Name("second walk")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(find)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

} // namespace

int main(int argc, char **argv)
{
    timeProgram<QApplication>(argc, argv, makeFiles);
}
