#include "RecyclerManager.h"

#include <QCoreApplication>
#include <QThread>

namespace {

RecyclerManager *running = nullptr; // the main thread's

bool isMainThread()
{
    const QCoreApplication *application = QCoreApplication::instance();
    return application && application->thread() == QThread::currentThread();
}

} // namespace

RecyclerManager::RecyclerManager()
{
    running = this;
}

RecyclerManager::~RecyclerManager()
{
    running = nullptr;
}

void RecyclerManager::recycle(std::shared_ptr<void> object)
{
    if (isMainThread() && running)
        running->m_queue.addOperation([object = std::move(object)](std::stop_token) {});
}
