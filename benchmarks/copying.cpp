// What a task with many small pictures and their sidecars takes, beside the system's own tools.

#include "CopyTask.h"
#include "ExtendedAttributes.h"
#include "ProgramUpToCommands.h"
#include "Setting.h"
#include "fileCommands.h"

#include <filesystem>
#include <fstream>
#include <unistd.h>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

namespace fs = std::filesystem;

namespace {

using Work = void (*)(const CopyTask::Paths &pictures, const fs::path &to);

void pictures(benchmark::State &state, Work work)
{
    const QTemporaryDir temporary;
    const fs::path folder = temporary.path().toStdString();
    fs::create_directory(folder / "from");
    fs::create_directory(folder / "to");
    CopyTask::Paths pictures;
    for (int i = 0; i < state.range(); ++i) {
        const fs::path &picture = pictures.emplace_back(folder / "from" / (std::to_string(i) + ".jpg"));
        std::ofstream(picture) << std::string(50'000, 'p');
        std::ofstream(fs::path(picture).replace_extension(".xmp")) << std::string(2'000, 's');
        ExtendedAttributes(picture).setValue(AttributeNames::rating, 3.0);
    }
    sync();
    for (auto _ : state)
        work(pictures, folder / "to");
}

void copyTask(const CopyTask::Paths &pictures, const fs::path &to)
{
    CopyTask(CopyTask::Kind::Copy, pictures, to).run({});
}

void moveTask(const CopyTask::Paths &pictures, const fs::path &to)
{
    CopyTask(CopyTask::Kind::Move, pictures, to).run({});
}

void cpAndSync(const CopyTask::Paths &pictures, const fs::path &to)
{
    const std::string command = "cp -a " + pictures.front().parent_path().string() + "/. " + to.string();
    (void)!std::system((command + " && sync").c_str());
}

void trash(const CopyTask::Paths &pictures, const fs::path &)
{
    fileCommands::moveToTrash(pictures, nullptr);
    while (fs::exists(pictures.back()))
        QApplication::processEvents(QEventLoop::AllEvents, 10);
}

void once(benchmark::internal::Benchmark *run)
{
    run->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(pictures, copyTask, copyTask)->Arg(2000)->Apply(once);
BENCHMARK_CAPTURE(pictures, moveTask, moveTask)->Arg(2000)->Apply(once);
BENCHMARK_CAPTURE(pictures, cpAndSync, cpAndSync)->Arg(2000)->Apply(once);
BENCHMARK_CAPTURE(pictures, trash, trash)->Arg(5000)->Apply(once);

} // namespace

int main(int argc, char **argv)
{
    const QTemporaryDir home; // and its trash
    qputenv("XDG_DATA_HOME", home.path().toLocal8Bit());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const ProgramUpToCommands program;
    Setting<bool>("MoveToTrashAlertSuppress").set(true);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
