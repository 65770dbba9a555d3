#include "FileCrew.h"

#include <algorithm>
#include <atomic>
#include <map>

#include <QtGlobal>

namespace {

// What one file takes when all workers wait for the same server behind a Wi-Fi.
constexpr std::chrono::seconds longestWork{2};

// What one call is about. Workers take one file after the other.
class SharedFiles {
public:
    SharedFiles(size_t count, FileCrew::Work work)
        : m_work(std::move(work))
        , m_isDone(count)
    {
    }

    struct Disk {
        std::vector<size_t> files;
        std::atomic<size_t> next = 0;
    };
    void work(Disk &disk)
    {
        for (size_t i = disk.next++; i < disk.files.size() && begin(); i = disk.next++) {
            const size_t file = disk.files[i];
            try {
                m_work(file);
            } catch (const std::exception &error) { // it is done as well as it can be
                qWarning("Work on one of many files failed: %s", error.what());
            }
            std::lock_guard lock(m_mutex);
            m_isDone[file] = true;
            --m_inWork;
            if (++m_doneCount == 1 || m_doneCount == m_isDone.size() || m_isOver)
                m_news.notify_all();
        }
    }

    std::vector<size_t> finish(std::chrono::milliseconds time, const std::stop_token &stop)
    {
        std::unique_lock lock(m_mutex);
        m_news.wait_for(lock, stop, time, [this] { return m_doneCount == m_isDone.size(); });
        m_news.wait(lock, stop, [this] { return m_doneCount > 0; });
        m_isOver = true;
        // The next call would begin what is in work anew. A disk that doesn't answer may hold it.
        m_news.wait_for(lock, stop, longestWork, [this] { return m_inWork == 0; });
        std::vector<size_t> done;
        for (size_t file = 0; file < m_isDone.size(); ++file) {
            if (m_isDone[file])
                done.push_back(file);
        }
        return done;
    }

private:
    bool begin()
    {
        std::lock_guard lock(m_mutex);
        m_inWork += !m_isOver;
        return !m_isOver;
    }

    const FileCrew::Work m_work;
    std::mutex m_mutex; // guards the rest
    std::condition_variable_any m_news;
    bool m_isOver = false; // nothing more is begun
    size_t m_inWork = 0;
    std::vector<bool> m_isDone;
    size_t m_doneCount = 0;
};

} // namespace

FileCrew::FileCrew(DiskQueues::Manners manners)
    : m_queues(DiskQueues::usualPatience, RAOperationQueue::numberOfCPUs(), manners)
{
}

std::vector<size_t> FileCrew::work(const std::vector<uint64_t> &disks, Work work,
    std::chrono::milliseconds time, const std::stop_token &stop)
{
    if (disks.empty())
        return {};
    std::map<uint64_t, std::shared_ptr<SharedFiles::Disk>> filesOfDisks;
    for (size_t file = 0; file < disks.size(); ++file) {
        auto &disk = filesOfDisks[disks[file]];
        if (!disk)
            disk = std::make_shared<SharedFiles::Disk>();
        disk->files.push_back(file);
    }
    const auto files = std::make_shared<SharedFiles>(disks.size(), std::move(work));
    for (const auto &[number, disk] : filesOfDisks) {
        const size_t workers = std::min(size_t(RAOperationQueue::numberOfCPUs()), disk->files.size());
        for (size_t i = 0; i < workers; ++i)
            m_queues.addOperation(number, [files, disk = disk](std::stop_token) { files->work(*disk); });
    }
    return files->finish(time, stop);
}
