#include "waitInBackground.h"

#include <future>

#include <QEventLoop>
#include <QGuiApplication>
#include <QTimer>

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
    end.get();
}
