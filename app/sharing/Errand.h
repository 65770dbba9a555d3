#pragma once

#include "RAOperationQueue.h"

#include <functional>

#include <QObject>

// What a window has a worker do, one thing at a time. Nothing is heard of it once it was cancelled, replaced
// by the next, or the object is gone.
class Errand : public QObject {
public:
    using Sequel = std::function<void()>; // runs on the main thread
    using Failed = std::function<void(const QString &reason)>;

    void run(std::function<Sequel(const std::stop_token &)> work, Failed failed = {});
    void cancel() { m_stop.request_stop(); }
    void cancelAndWait();

private:
    std::stop_source m_stop;
    RAOperationQueue m_worker{1};
};
