#pragma once

#include <chrono>
#include <thread>

// Ends the process when this object is still there some time after it was started. A worker that a dead disk
// holds can't be stopped, and whoever waits for it would keep the program from ending.
class ExitDeadline {
public:
    void start(std::chrono::seconds limit);

private:
    std::jthread m_guard;
};
