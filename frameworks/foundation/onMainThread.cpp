/*
 * Hands work to the main thread through Qt's event queue, and lets other threads wait for its end.
 * A waiter and its queued work share a Call, whose state changes under one mutex; a single
 * condition variable wakes the waiters, and each checks its own Call. Quitting releases those
 * whose work hasn't begun.
 */
#include "onMainThread.h"

#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <utility>

#include <QCoreApplication>
#include <QThread>

namespace {

std::mutex mutex;
std::condition_variable changed;
bool quitting = false;

struct Call {
    enum State { Waiting, Running, Done, GivenUp } state = Waiting;
    std::exception_ptr failure;
};

} // namespace

void onMainThread(std::function<void()> work)
{
    onMainThread(QCoreApplication::instance(), std::move(work));
}

void onMainThread(QObject *context, std::function<void()> work)
{
#ifdef __SANITIZE_THREAD__ // which can't look into Qt, where this is ordered well without a lock
    static std::mutex handover;
    auto run = [work = std::move(work)] {
        handover.lock();
        handover.unlock();
        work();
    };
    // Held until the work is queued. The work takes the same mutex before it starts, which shows
    // the sanitizer the order of the two threads.
    std::lock_guard lock(handover);
#else
    auto &run = work;
#endif
    QMetaObject::invokeMethod(context, std::move(run), Qt::QueuedConnection);
}

bool onMainThreadAndWait(std::function<void()> work)
{
    // Waiting here for the queue would never end, as this is the thread that must empty it.
    if (QThread::currentThread() == QCoreApplication::instance()->thread()) {
        work();
        return true;
    }
    // Shared, because a waiter that gives up returns before the queued work is dropped.
    auto call = std::make_shared<Call>();
    onMainThread([call, work = std::move(work)] {
        {
            std::lock_guard lock(mutex);
            if (call->state == Call::GivenUp)
                return;
            call->state = Call::Running;
        }
        try {
            work();
        } catch (...) {
            call->failure = std::current_exception();
        }
        std::lock_guard lock(mutex);
        call->state = Call::Done;
        changed.notify_all();
    });

    std::unique_lock lock(mutex);
    // Work that is running is waited for even while quitting, since it may use what lives on the
    // caller's stack.
    changed.wait(
        lock, [&] { return call->state == Call::Done || (quitting && call->state == Call::Waiting); });
    if (call->failure)
        std::rethrow_exception(std::exchange(call->failure, nullptr));
    if (call->state == Call::Done)
        return true;
    call->state = Call::GivenUp;
    return false;
}

void stopWaitingForMainThread()
{
    std::lock_guard lock(mutex);
    quitting = true;
    changed.notify_all();
}
