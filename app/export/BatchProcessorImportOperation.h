#pragma once

#include "ArrivalStep.h"
#include "BatchProcessor.h"
#include "FileTask.h"
#include "ImportTargets.h"

#include <vector>

// Brings files from a camera, or its memory card, into the processor's destination folder, byte for byte, one
// after the other. A file appears whole or not at all, and its source is left alone.
class BatchProcessorImportOperation : public FileTask {
public:
    struct Source {
        using Progress = std::function<void(double)>; // from 0 to 1

        QString name; // as the device tells it, unchecked
        // The copy gets it, and patterns print it where the file doesn't say when it was taken.
        QDateTime fileDate = {};
        // Makes a file at the path and returns when all is in it. In the background; throws what failed, also
        // after a stop. Without it, the file is on a disk.
        std::function<void(const std::filesystem::path &, const std::stop_token &, const Progress &)> fetch =
            {};
        std::filesystem::path path = {}; // by which it is known here
        // See CameraItem. In the background. Without it, the file is on a disk.
        std::function<bool(ArrivedFile::Moment)> wasThere = {};
    };

    BatchProcessorImportOperation(std::vector<Source> sources, BatchProcessor processor);

    // Once the task has ended.
    struct Result {
        std::vector<ArrivedFile> arrived = {};
        size_t numberKnown = 0; // of those that were there already
        size_t numberMissing = 0; // that failed, were to come after a stop, or were taken back
        // The words that tell so, behind others.
        QString withNumberKnown(const QString &what) const;
    };
    Result result() const;

private:
    void begin(const std::stop_token &stop) override;
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &) override { m_targets.finish(); }
    QString nameOf(size_t item) const override { return m_sources[item].name; }
    QString summary(const QStringList &namesDone) const override;
    Paths filesOf(size_t item) const override { return {m_sources[item].path}; }
    Path target() const override { return m_folder; }
    Paths replaceable() const override { return {}; }

    std::vector<MovedItem> bring(
        const Source &source, const std::stop_token &stop, const Source::Progress &progress);
    ImportTargets::Dates datesOf(const Path &file, const QDateTime &fileDate) const;

    const std::vector<Source> m_sources;
    const Path m_folder;
    const bool m_needsDate;
    ImportTargets m_targets;
    Result m_result; // without what has arrived
    std::map<size_t, ArrivedFile> m_arrived; // by item, since some may turn out to be lost
};
