#pragma once

#include "DiskQueues.h"
#include "IVImage.h"

#include <chrono>
#include <deque>
#include <functional>
#include <memory>

#include <QObject>
#include <QTimer>

// Lets the main thread work with the facts of many images without waiting for their files.
class FactsQueue : public QObject {
    Q_OBJECT
public:
    // A disk that takes longer for one image counts as not answering. A share may be busy with the thumbnails
    // of a new folder for some seconds, and what is dropped here is lost.
    explicit FactsQueue(std::chrono::milliseconds patience = 4 * DiskQueues::usualPatience);

    // Does the work once workers have read the facts, after all that was asked for before it. For a few
    // unread images that is at once. Work that needs a disk that doesn't answer is dropped, and ImageNews
    // tells that its images can't be saved.
    void whenKnown(const ImageList &images, std::function<void()> work);
    // For work whose turn has come and that takes long: workers do its parts, all at once, and then the rest
    // follows here, before all that waits.
    void workThrough(
        size_t numberOfParts, const std::function<void(size_t part)> &work, std::function<void()> rest);
    bool isBusy() const { return !m_waiting.empty(); }
    // Waits for the workers and does what is left. Calls the function every now and then.
    void finish(const std::function<void()> &waiting = {});

Q_SIGNALS:
    void busyChanged(bool busy);

private:
    class Parts;
    struct Waiting {
        std::shared_ptr<Parts> parts;
        std::function<void()> work;
    };

    void readFrom(
        qsizetype index, const ImageList &images, uint64_t disk, const std::shared_ptr<Parts> &parts);
    void begin(uint64_t disk, const std::shared_ptr<Parts> &parts, std::function<void()> work);
    void updateBusy();
    void doWhatIsReady();
    void giveUpSilentDisks();

    std::deque<Waiting> m_waiting;
    QTimer m_patience; // runs while something waits
    DiskQueues m_readers;
};
