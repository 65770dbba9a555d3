#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <stop_token>

#include <QString>
#include <QStringList>

// Work on a list of items in the background: files that are copied, pictures that are saved or uploaded. What
// fails doesn't keep the others, and the user gets one report at the end. KXFileOperation runs it.
class FileTask {
public:
    struct Texts {
        QString waiting;
        QString status = {}; // %1 name of the item, %2 its position, %3 number of items
        QString completed = {}; // titles of the report; without this one only failures are told
        QString failed = {};
        QString one = {}; // %1 its name, %2 the destination
        QString several = {}; // %1 number, %2 the destination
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

    // Called on the main thread when the task is over, whatever came of it, even if it was stopped before it
    // began. Its owner may set it.
    std::function<void()> ended;

protected:
    enum class Outcome { Done, Skipped, Stopped };

    // The destination is what the report names: a folder, an album, or nothing. With several items at once,
    // nameOf(), statusOf() and process() run on as many threads.
    FileTask(const Texts &texts, size_t numberOfItems, const QString &destination = {}, int itemsAtOnce = 1);
    size_t numberOfItems() const { return m_numberOfItems; }

    // These run in the background, and throw what failed. If begin() does, no item is processed. finish()
    // follows in any case, before the report.
    virtual void begin(const std::stop_token &) { }
    virtual Outcome process(size_t item, const std::stop_token &stop) = 0;
    virtual void finish(const std::stop_token &) { }
    virtual QString nameOf(size_t item) const = 0;
    virtual QString statusOf(size_t item) const; // when the item begins
    virtual QString summary(const QStringList &namesDone) const; // the report's text

    // For them to call.
    QString numbered(const QString &status, size_t item) const; // fills a text like Texts::status
    void setStatus(const QString &status);
    void setProgress(size_t item, double part);
    void setFailed(size_t item, const std::exception &error); // also of one that was done, it seemed

private:
    void processAll(const std::stop_token &stop);
    bool processSafely(size_t item, const std::stop_token &stop);
    bool runHook(void (FileTask::*hook)(const std::stop_token &), const std::stop_token &stop);
    void report() const;
    QStringList failures() const;

    const Texts m_texts;
    const size_t m_numberOfItems;
    const QString m_destination;
    const int m_itemsAtOnce;

    mutable std::mutex m_mutex;
    QString m_status;
    std::map<size_t, double> m_running; // how far each is
    size_t m_numberEnded = 0;
    std::set<size_t> m_done;
    std::map<size_t, QString> m_failed; // why
    QStringList m_failedHooks;
};
