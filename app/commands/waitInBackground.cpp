#include "waitInBackground.h"

#include <future>

#include <QCursor>
#include <QEventLoop>
#include <QGuiApplication>
#include <QTimer>

#include "ExitDeadline.h"
#include "IVEditingManager.h"

void waitInBackground(const std::function<void()> &work)
{
    using namespace std::chrono_literals;
    std::future<void> end = std::async(std::launch::async, work);
    if (end.wait_for(100ms) != std::future_status::ready) {
        QEventLoop loop;
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, &loop, [&] {
            if (end.wait_for(0ms) == std::future_status::ready)
                loop.quit();
        });
        look.start(20ms);
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        loop.exec(QEventLoop::ExcludeUserInputEvents);
        QGuiApplication::restoreOverrideCursor();
    }
    // Still at work only when a signal ends the program, and a dead disk must not keep it from that.
    ExitDeadline deadline;
    if (end.wait_for(0ms) != std::future_status::ready) {
        IVEditingManager::defaultEditingManager().saveChanges();
        deadline.start(8s);
    }
    end.get();
}
