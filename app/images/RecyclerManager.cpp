#include "RecyclerManager.h"

#include "IVEditingManager.h"

#include <malloc.h>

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
    // Every thread's heap would keep what was freed there, hundreds of megabytes in all. Whole frames stay
    // out of the heaps, tiles go back to the system when the user rests.
    constexpr int moreThanATile = 4 << 20; // bytes
    mallopt(M_MMAP_THRESHOLD, moreThanATile);
    mallopt(M_TRIM_THRESHOLD, moreThanATile);
    m_rest.setSingleShot(true);
    m_rest.setInterval(std::chrono::seconds(2));
    m_rest.callOnTimeout([this] {
        m_queue.addOperation([](std::stop_token) {
            IVEditingManager::defaultEditingManager().freeUnused(); // it refers to files
            KXFSRef::freeUnused();
            malloc_trim(0);
        });
    });
}

RecyclerManager::~RecyclerManager()
{
    running = nullptr;
}

void RecyclerManager::recycle(std::shared_ptr<void> object)
{
    if (!isMainThread() || !running)
        return;
    running->m_queue.addOperation([object = std::move(object)](std::stop_token) {});
    trimSoon();
}

void RecyclerManager::trimSoon()
{
    if (running)
        running->m_rest.start();
}
