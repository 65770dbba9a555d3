// What the edits of a large folder cost: the ratings of 50,000 pictures, as sorting and filtering ask for
// them.

#include "IVEditingManager.h"
#include "VolumeTable.h"

#include <filesystem>
#include <fstream>
#include <malloc.h>

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QTemporaryDir>

namespace fs = std::filesystem;

namespace {

constexpr int count = 50'000;

const std::vector<fs::path> &files()
{
    static const QTemporaryDir folder;
    static const std::vector<fs::path> files = [] {
        std::vector<fs::path> files;
        for (int i = 0; i < count; ++i) {
            files.push_back(
                fs::path(folder.path().toStdString()) / ("picture " + std::to_string(i) + ".jpg"));
            std::ofstream file(files.back());
        }
        return files;
    }();
    return files;
}

size_t usedBytes()
{
    return mallinfo2().uordblks;
}

void references(benchmark::State &state)
{
    files();
    for (auto _ : state) {
        const size_t before = usedBytes();
        std::vector<KXFSRef> references;
        for (const fs::path &file : files())
            references.push_back(KXFSRef::fsRefForPath(file));
        state.counters["bytes each"] = double(usedBytes() - before) / count;
    }
}
BENCHMARK(references)->Unit(benchmark::kMillisecond);

void ratings(benchmark::State &state)
{
    std::vector<KXFSRef> references;
    for (const fs::path &file : files())
        references.push_back(KXFSRef::fsRefForPath(file));
    for (auto _ : state) {
        IVEditingManager manager;
        const size_t before = usedBytes();
        std::vector<std::shared_ptr<IVEditingObject>> objects;
        int sum = 0;
        for (const KXFSRef &reference : references) {
            objects.push_back(manager.editingObjectForFSRef(reference));
            sum += objects.back()->edits().rating;
        }
        benchmark::DoNotOptimize(sum);
        state.counters["bytes each"] = double(usedBytes() - before) / count;
    }
}
BENCHMARK(ratings)->Unit(benchmark::kMillisecond);

void changing(benchmark::State &state)
{
    IVEditingManager manager;
    std::vector<std::shared_ptr<IVEditingObject>> objects;
    for (const fs::path &file : files()) {
        objects.push_back(manager.editingObjectForFSRef(KXFSRef::fsRefForPath(file)));
        objects.back()->edits();
    }
    int rating = 0;
    for (auto _ : state) {
        rating = rating % 5 + 1;
        for (const auto &object : objects)
            object->change([=](Edits &edits) { edits.rating = rating; });
        state.PauseTiming();
        manager.saveChanges();
        state.ResumeTiming();
    }
}
BENCHMARK(changing)->Unit(benchmark::kMillisecond)->UseRealTime();

void saving(benchmark::State &state)
{
    IVEditingManager manager;
    std::vector<std::shared_ptr<IVEditingObject>> objects;
    for (const fs::path &file : files())
        objects.push_back(manager.editingObjectForFSRef(KXFSRef::fsRefForPath(file)));
    int angle = 0;
    for (auto _ : state) {
        state.PauseTiming();
        ++angle;
        for (const auto &object : objects)
            object->change([=](Edits &edits) { edits.frames[Edits::AllFrames].angle = angle; });
        state.ResumeTiming();
        manager.saveChanges();
    }
}
BENCHMARK(saving)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    const VolumeTable volumes;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
