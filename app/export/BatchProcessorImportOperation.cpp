#include "BatchProcessorImportOperation.h"

#include <utility>

#include <fcntl.h>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

const FileTask::Texts importing{
    .waiting = "Waiting for import...",
    .status = "Importing image “%1” (%2 of %3)...",
    .completed = "Import completed",
    .failed = "Import failed!",
    .one = "\"%1\" successfully saved to %2",
    .several = "%1 files successfully saved to %2",
    .underWay = "An import is under way.",
};

// Where a file system doesn't let us, the picture is there all the same.
void setFileTimes(const fs::path &file, const QDateTime &date)
{
    if (!date.isValid())
        return;
    const timespec time{
        date.addMSecs(-date.time().msec()).toSecsSinceEpoch(), date.time().msec() * 1'000'000};
    const timespec times[] = {time, time};
    utimensat(AT_FDCWD, file.c_str(), times, 0);
}

// Memory cards keep dates to two seconds.
bool isCopyOf(const BatchProcessorImportOperation::Source &source, const fs::path &file)
{
    const auto version = FileVersion::of(file);
    return version && version->size == source.size && source.fileDate.isValid()
        && std::abs(version->seconds - source.fileDate.toSecsSinceEpoch()) < 2;
}

} // namespace

BatchProcessorImportOperation::BatchProcessorImportOperation(
    std::vector<Source> sources, BatchProcessor processor)
    : FileTask(importing, sources.size(), QString::fromStdString(processor.destinationFolder))
    , m_sources(std::move(sources))
    , m_processor(std::move(processor))
    , m_room(numberOfItems())
{
}

void BatchProcessorImportOperation::begin(const std::stop_token &)
{
    fs::create_directories(m_processor.destinationFolder);
}

FileTask::Outcome BatchProcessorImportOperation::process(size_t item, const std::stop_token &stop)
{
    const Source &source = m_sources[item];
    const fs::path name = relativePath(source.name).filename();
    const UnfinishedItem made(m_processor.destinationFolder / name);
    const auto fetch = [&] {
        source.fetch(made.path(), stop, [&](double part) { setProgress(item, part); });
    };

    // What is skipped needn't be fetched, unless only its content tells its name.
    const bool needsDate = m_processor.needsDate();
    if (needsDate)
        fetch();
    const QDateTime date = needsDate ? dateOf(source, made.path()) : QDateTime();
    const auto target = m_room.settle(m_processor.nextPath(name, date), nullptr, stop,
        [&](const fs::path &file) { return isCopyOf(source, file); });
    if (!target || target->path.empty())
        return target ? Outcome::Skipped : Outcome::Stopped;
    if (!needsDate)
        fetch();

    m_room.place(made, *target);
    setPlaced(item, target->path);
    setFileTimes(target->path, source.fileDate);
    m_arrived.push_back(target->path);
    return Outcome::Done;
}

QDateTime BatchProcessorImportOperation::dateOf(const Source &source, const fs::path &fetched) const
{
    const auto image = IVImage::imageWithPath(fetched);
    const QDateTime taken = image ? BatchProcessor::dateTaken(*image) : QDateTime();
    return taken.isValid() ? taken : source.fileDate;
}
