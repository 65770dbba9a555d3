#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>
#include <vector>

// Runs work on threads of its own, what was added last first. Safe to use from any thread.
class RAOperationQueue {
public:
    // Ends soon after a stop was requested. An exception ends the work, never the thread.
    using Work = std::function<void(std::stop_token stop)>;

    // Threads that are nice leave the processors to others, such as the main thread, where all want them.
    enum class Manners { Usual, Nice };
    explicit RAOperationQueue(
        int maxConcurrentOperationCount = numberOfCPUs(), Manners manners = Manners::Usual);
    // Drops what waits, stops what runs and waits for its end.
    ~RAOperationQueue();
    RAOperationQueue(const RAOperationQueue &) = delete;
    RAOperationQueue &operator=(const RAOperationQueue &) = delete;

    // The result stands for this work and asks it to stop.
    std::stop_source addOperation(Work work);
    std::stop_source addHighPriorityOperation(Work work); // before all others

    // True when the work still waited: it never runs then. Otherwise it is asked to stop.
    bool cancelOperation(std::stop_source operation);
    void cancelWaitingOperations();
    void cancelAllOperations(); // also asks what runs to stop

    int operationCount() const; // waiting
    // By work that has run for longer, while no other has ended either.
    bool isHeldUp(std::chrono::milliseconds patience) const;
    void waitUntilDone(); // until nothing runs, and nothing waits unless it is suspended
    bool waitUntilDone(std::chrono::milliseconds limit); // false when that took too long

    void setMaxConcurrentOperationCount(int count);
    void setSuspended(bool suspended); // what runs goes on

    static int numberOfCPUs();

private:
    struct Operation {
        std::stop_source stop;
        Work work;
    };
    using Operations = std::deque<Operation>; // the newest at the back
    using Clock = std::chrono::steady_clock;
    struct Running {
        std::stop_source stop;
        Clock::time_point begin = Clock::now();
    };

    std::stop_source add(Operations &operations, Work work);
    void startThreads();
    bool canRun() const;
    Operation take();
    bool isDone() const;
    void runOperations(std::stop_token stop);

    mutable std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::condition_variable m_idle;
    Operations m_waiting;
    Operations m_urgent;
    std::vector<Running> m_running;
    Clock::time_point m_lastEnd;
    size_t m_maximum;
    const Manners m_manners;
    bool m_isSuspended = false;
    std::vector<std::jthread> m_threads;
};
