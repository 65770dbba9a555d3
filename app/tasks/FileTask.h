#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <stop_token>

#include <QString>
#include <QStringList>

// Work on one item after another in the background: files that are copied, pictures that are saved. What
// fails doesn't keep the others, and the user gets one report at the end. KXFileOperation runs it.
class FileTask {
public:
    struct Texts {
        QString status; // %1 items left, %2 name of the folder
        QString lastStatus; // the same for the last item
        QString completed; // titles of the report
        QString failed;
        QString one; // %1 its name, %2 the folder
        QString several; // %1 number, %2 the folder
    };
    struct Progress {
        QString status;
        double done = 0; // from 0 to 1
    };

    virtual ~FileTask() = default;
    FileTask(const FileTask &) = delete;
    FileTask &operator=(const FileTask &) = delete;

    void run(const std::stop_token &stop);
    Progress progress() const; // from any thread

    // Called on the main thread when the task has run, whatever came of it. Its owner may set it.
    std::function<void()> ended;

protected:
    enum class Outcome { Done, Skipped, Stopped };

    FileTask(const Texts &texts, const std::filesystem::path &destination, size_t numberOfItems);
    const std::filesystem::path &destination() const { return m_destination; }

    // These run in the background.
    virtual QString nameOf(size_t item) const = 0;
    virtual Outcome process(size_t item, const std::stop_token &stop) = 0; // throws what failed
    void setProgress(size_t item, double part);

private:
    bool processSafely(size_t item, const std::stop_token &stop);
    void report() const;
    QString failures() const;

    const Texts m_texts;
    const std::filesystem::path m_destination;
    const size_t m_numberOfItems;
    QStringList m_done;
    std::map<QString, QStringList> m_failed; // names by reason

    mutable std::mutex m_mutex;
    Progress m_progress;
};
