#pragma once

#include "IVImage.h"
#include "RAOperationQueue.h"

#include <deque>
#include <functional>
#include <memory>

#include <QObject>

// Lets the main thread work with the facts of many images without waiting for their files.
class FactsQueue : public QObject {
    Q_OBJECT
public:
    ~FactsQueue() override;

    // Does the work once workers have read the facts, after all that was asked for before it. For a few
    // unread images that is at once.
    void whenKnown(const ImageList &images, std::function<void()> work);
    bool isBusy() const { return !m_waiting.empty(); }
    // Waits for the workers and does what is left, unless a disk has stopped answering.
    void finish();

Q_SIGNALS:
    void busyChanged(bool busy);

private:
    struct Reading;
    struct Waiting {
        std::shared_ptr<Reading> reading;
        std::function<void()> work;
    };

    void read(const std::shared_ptr<Reading> &reading);
    void doWhatIsReady();

    std::deque<Waiting> m_waiting;
    std::unique_ptr<RAOperationQueue> m_readers = std::make_unique<RAOperationQueue>();
};
