#pragma once

#include "FileTask.h"

#include <atomic>
#include <thread>

// Reads files as an upload does, and stands still until the test lets it go on.
class ReadingTask : public FileTask {
public:
    explicit ReadingTask(const Paths &files, const Path &skipped = {})
        : FileTask({.waiting = "Waiting for export...", .underWay = "An upload is under way."}, files.size())
        , m_files(files)
        , m_skipped(skipped)
    {
    }

    void goOn() { m_goesOn = true; }

private:
    QString nameOf(size_t item) const override { return QString::fromStdString(m_files[item].filename()); }
    Paths filesOf(size_t item) const override { return {m_files[item]}; }
    Outcome process(size_t item, const std::stop_token &stop) override
    {
        while (!m_goesOn && !stop.stop_requested())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (stop.stop_requested())
            return Outcome::Stopped;
        if (m_files[item] == m_skipped)
            return Outcome::Skipped;
        return Outcome::Done;
    }

    const Paths m_files;
    const Path m_skipped;
    std::atomic<bool> m_goesOn = false;
};
