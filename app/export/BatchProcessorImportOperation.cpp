#include "BatchProcessorImportOperation.h"

#include "text.h"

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

} // namespace

BatchProcessorImportOperation::BatchProcessorImportOperation(
    std::vector<Source> sources, BatchProcessor processor)
    : FileTask(importing, sources.size(), QString::fromStdString(processor.destinationFolder))
    , m_sources(std::move(sources))
    , m_folder(processor.destinationFolder)
    , m_needsDate(processor.needsDate())
    , m_targets(std::move(processor))
    , m_result{.numberMissing = m_sources.size()}
{
}

void BatchProcessorImportOperation::begin(const std::stop_token &)
{
    fs::create_directories(m_folder);
}

FileTask::Outcome BatchProcessorImportOperation::process(size_t item, const std::stop_token &stop)
{
    const Source &source = m_sources[item];
    const fs::path name = relativePath(source.name).filename();
    const UnfinishedItem made(m_folder / name);
    source.fetch(made.path(), stop, [&](double part) { setProgress(item, part); });
    const QDateTime date = m_needsDate ? dateOf(source, made.path()) : QDateTime();
    const auto placed =
        m_targets.place(made, source.path.parent_path() / name, {date, source.fileDate}, stop);
    --m_result.numberMissing;
    if (!placed) {
        ++m_result.numberKnown;
        return Outcome::Skipped;
    }
    setPlaced(item, *placed);
    setFileTimes(*placed, source.fileDate);
    m_result.arrived.push_back(arrival(source, *placed));
    return Outcome::Done;
}

// Who has emptied the card since has no other one.
ArrivedFile BatchProcessorImportOperation::arrival(const Source &source, const fs::path &file)
{
    ArrivedFile arrived = ArrivedFile::newcomer({{file}, file});
    auto wasThere = source.wasThere;
    if (!wasThere)
        wasThere = [path = source.path, original = FileState::ofTarget(source.path)](
                       ArrivedFile::Moment) { return original && original->isContentAt(path); };
    arrived.takeBack = [trash = arrived.takeBack, wasThere](
                           FileTransfer &transfer, ArrivedFile::Moment moment) {
        bool isSpare = false;
        try {
            isSpare = wasThere(moment);
        } catch (const std::exception &) { // the camera doesn't answer
        }
        if (!isSpare)
            throw std::runtime_error(
                text("The original can't be seen any more, so this may be the only one.").toStdString());
        trash(transfer, moment);
    };
    return arrived;
}

QDateTime BatchProcessorImportOperation::dateOf(const Source &source, const fs::path &fetched) const
{
    const auto image = IVImage::imageWithPath(fetched);
    const QDateTime taken = image ? BatchProcessor::dateTaken(*image) : QDateTime();
    return taken.isValid() ? taken : source.fileDate;
}

QString BatchProcessorImportOperation::summary(const QStringList &namesDone) const
{
    const bool isWorthAWord = !namesDone.isEmpty() || m_result.numberKnown > 0;
    return isWorthAWord ? m_result.withNumberKnown(
               namesDone.isEmpty() ? text("Nothing was imported") : FileTask::summary(namesDone))
                        : QString();
}

QString BatchProcessorImportOperation::Result::withNumberKnown(const QString &what) const
{
    if (numberKnown == 0)
        return what;
    return text(numberKnown == 1 ? "%1, %2 was there already" : "%1, %2 were there already",
        {what, QString::number(numberKnown)});
}
