#include "ExitDeadline.h"

#include <condition_variable>
#include <cstdlib>
#include <mutex>

#include <QtGlobal>

void ExitDeadline::start(std::chrono::seconds limit)
{
    m_guard = std::jthread([limit](const std::stop_token &stop) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        if (std::condition_variable_any().wait_for(lock, stop, limit, [&] { return stop.stop_requested(); }))
            return;
        qWarning("Ending without the work that doesn't stop");
        std::_Exit(EXIT_SUCCESS);
    });
}
