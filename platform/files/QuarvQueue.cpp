#include "QuarvQueue.h"

#include "VolumeTable.h"

#include <algorithm>
#include <chrono>
#include <sys/inotify.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

// A burst is told at once, and soon enough to look immediate.
constexpr std::chrono::milliseconds burst{200};

constexpr uint32_t wanted = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_CLOSE_WRITE | IN_ATTRIB
    | IN_DELETE_SELF | IN_MOVE_SELF | IN_ONLYDIR | IN_EXCL_UNLINK;
constexpr uint32_t writing = IN_CREATE | IN_MODIFY | IN_CLOSE_WRITE | IN_ATTRIB;

} // namespace

struct QuarvQueue::Shared {
    const FileDescriptor inotify{inotify_init1(IN_NONBLOCK | IN_CLOEXEC)};
    std::mutex mutex;
    // One folder has one descriptor, however many watch it.
    std::multimap<int, std::weak_ptr<Watch>> watches;
    std::set<int> shares; // those of file managers
    uint64_t removals = 0;
};

class QuarvQueue::Watch {
public:
    Watch(std::shared_ptr<Shared> shared, Changed changed)
        : changed(std::move(changed))
        , m_shared(std::move(shared))
    {
    }
    ~Watch();

    // Answers false when the folder's descriptor may have become invalid meanwhile.
    static bool registerWatch(
        const std::shared_ptr<Watch> &watch, int descriptor, bool isOnShare, uint64_t removals);

    const Changed changed;

private:
    const std::shared_ptr<Shared> m_shared;
    int m_descriptor = -1;
};

QuarvQueue::Watch::~Watch()
{
    if (m_descriptor < 0)
        return;
    std::lock_guard lock(m_shared->mutex);
    const auto [begin, end] = m_shared->watches.equal_range(m_descriptor);
    // Others of the same folder may be on their way here as well: the last one to arrive ends it.
    for (auto other = begin; other != end;)
        other = other->second.expired() ? m_shared->watches.erase(other) : std::next(other);
    if (m_shared->watches.contains(m_descriptor))
        return;
    inotify_rm_watch(m_shared->inotify, m_descriptor);
    m_shared->shares.erase(m_descriptor);
    ++m_shared->removals;
}

bool QuarvQueue::Watch::registerWatch(
    const std::shared_ptr<Watch> &watch, int descriptor, bool isOnShare, uint64_t removals)
{
    Shared &shared = *watch->m_shared;
    std::lock_guard lock(shared.mutex);
    if (shared.removals != removals)
        return false;
    watch->m_descriptor = descriptor;
    shared.watches.emplace(descriptor, watch);
    if (isOnShare)
        shared.shares.insert(descriptor);
    return true;
}

QuarvQueue::QuarvQueue()
    : m_shared(std::make_shared<Shared>())
    , m_notifier(m_shared->inotify, QSocketNotifier::Read)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(burst);
    QObject::connect(&m_notifier, &QSocketNotifier::activated, &m_notifier, [this] { readEvents(); });
    QObject::connect(&m_pause, &QTimer::timeout, &m_pause, [this] { tell(); });
    m_rest.setSingleShot(true);
    m_rest.setInterval(VolumeTable::restAfterWriting);
    QObject::connect(&m_rest, &QTimer::timeout, &m_rest, [this] { tell(); });
}

QuarvQueue::~QuarvQueue() = default;

std::shared_ptr<QuarvQueue::Watch> QuarvQueue::addPath(const fs::path &folder, Changed changed)
{
    const auto watch = std::make_shared<Watch>(m_shared, std::move(changed));
    const bool isOnShare = VolumeTable::shared().isOnFileManagersShare(folder);
    const uint32_t events = isOnShare ? wanted | IN_MODIFY : wanted;
    for (;;) {
        std::unique_lock lock(m_shared->mutex);
        const uint64_t removals = m_shared->removals;
        lock.unlock();
        const int descriptor = inotify_add_watch(m_shared->inotify, folder.c_str(), events);
        if (descriptor < 0)
            return nullptr;
        if (Watch::registerWatch(watch, descriptor, isOnShare, removals))
            return watch;
    }
}

void QuarvQueue::readEvents()
{
    alignas(inotify_event) char buffer[64 * 1024];
    ssize_t size = 0;
    std::lock_guard lock(m_shared->mutex);
    while ((size = read(m_shared->inotify, buffer, sizeof buffer)) > 0) {
        for (const char *next = buffer; next < buffer + size;) {
            const auto event = reinterpret_cast<const inotify_event *>(next);
            next += sizeof(inotify_event) + event->len;
            if (event->mask & IN_IGNORED)
                continue;
            const bool isWritten =
                event->mask & writing && !(event->mask & IN_ISDIR) && m_shared->shares.contains(event->wd);
            m_changes[{event->wd, event->len > 0 ? event->name : ""}] = isWritten;
            if (isWritten)
                m_rest.start();
        }
    }
    if (!m_changes.empty() && !m_pause.isActive())
        m_pause.start();
}

void QuarvQueue::tell()
{
    std::map<int, Names> changes;
    std::erase_if(m_changes, [&](const auto &change) {
        const auto &[entry, rests] = change;
        const bool isDue = !rests || !m_rest.isActive();
        if (isDue)
            changes[entry.first].insert(entry.second);
        return isDue;
    });
    const bool isComplete = !changes.contains(-1); // else some were lost

    std::vector<std::pair<std::shared_ptr<Watch>, Names>> news;
    {
        std::lock_guard lock(m_shared->mutex);
        for (const auto &[descriptor, weak] : m_shared->watches) {
            const auto change = changes.find(descriptor);
            const auto watch = change != changes.end() || !isComplete ? weak.lock() : nullptr;
            if (watch)
                news.emplace_back(watch, isComplete ? change->second : Names());
        }
    }
    for (auto &[watch, names] : news) {
        // No name stands for the folder itself.
        watch->changed(names.contains("") ? Names() : names);
    }
}
