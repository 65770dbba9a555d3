#include "IVFileDirectory.h"

#include "IVDirectoryRoot.h"
#include "VolumeTable.h"
#include "freeNames.h"
#include "onMainThread.h"

#include <algorithm>

namespace {

// How often a folder is read that can't be watched, and at most how much of the time that may take.
constexpr std::chrono::milliseconds pollInterval{2000};
constexpr int pollShare = 20;
// Others may fill a folder for hours, and each time all that lists its images is made anew. What the user
// does here shows at once.
constexpr std::chrono::milliseconds longestPause{1000};
constexpr std::chrono::microseconds pauseForEach{20};
// A share does one thing after the other: who looks at the photos that a task brings there holds up the next
// ones. So after the first, they are told once no more come, or after a while.
constexpr int quietOnShare = 2000;
constexpr std::chrono::seconds longestWaitOnShare{60};

void add(std::optional<QuarvQueue::Names> &changes, const QuarvQueue::Names &paths)
{
    if (paths.empty())
        changes.emplace();
    else if (!changes)
        changes = paths;
    else if (!changes->empty()) // else everything is looked at anyway
        changes->insert(paths.begin(), paths.end());
}

} // namespace

IVFileDirectory::IVFileDirectory(IVDirectoryRoot &root)
    : IVDirectory(root)
{
    m_poll.setSingleShot(true);
    connect(&m_poll, &QTimer::timeout, this, [this] {
        if (m_pause.isActive())
            m_isPollDue = true;
        else
            refreshPaths({});
    });
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &IVFileDirectory::tellNews);
}

IVFileDirectory::~IVFileDirectory()
{
    if (m_reading)
        m_reading->request_stop();
}

void IVFileDirectory::scanBegan()
{
    m_mayHaveLostImages = true;
    if (isWanted())
        setState(State::Reading); // a listing of subfolders says nothing of images
    refreshPaths({});
}

void IVFileDirectory::scanEnded()
{
    IVFileDirectory::letGo();
    if (isWanted()) // for its subfolders
        refreshPaths({});
    else
        letGo();
}

void IVFileDirectory::letGo()
{
    if (m_reading)
        m_reading->request_stop();
    m_reading.reset();
    m_poll.stop();
    if (m_contents)
        root().discard(std::exchange(m_contents, {}));
}

void IVFileDirectory::refreshPaths(const QuarvQueue::Names &paths)
{
    if (!isWanted())
        return;
    add(m_changes, paths);
    if (!m_reading)
        read();
}

void IVFileDirectory::addNews(QuarvQueue::Names paths)
{
    // Nobody shows the files that this program writes until they get their names.
    const bool isOwnWork = std::erase_if(paths, isHiddenSibling) > 0;
    if (isOwnWork && paths.empty())
        return;
    add(m_news, paths);
    if (isOwnWork && VolumeTable::shared().isOnDesktopsShare(path()))
        m_pause.start(std::min(int(m_longestWait.remainingTime()), quietOnShare));
    else if (!m_pause.isActive())
        tellNews();
}

void IVFileDirectory::tellNews()
{
    const bool isPollDue = std::exchange(m_isPollDue, false);
    if (!m_news && !isPollDue)
        return;
    m_longestWait.setRemainingTime(longestWaitOnShare);
    const auto pause = std::chrono::duration_cast<std::chrono::milliseconds>(pauseForEach * images().size());
    m_pause.start(std::min(pause, longestPause));
    if (m_news)
        refreshPaths(*std::exchange(m_news, std::nullopt));
    if (isPollDue) // it comes after the news, which it would let rest
        refreshPaths({});
}

void IVFileDirectory::readNewList()
{
    m_hasNewList = true;
    if (isWanted() && !m_reading)
        read();
}

void IVFileDirectory::read()
{
    m_poll.stop();
    if (!m_contents)
        m_contents = std::make_shared<FolderContents>();
    if (state() == State::Unread)
        setState(State::Reading);

    // Only the main thread may hold a folder; what a reading tells after its end is of no interest.
    const std::weak_ptr<IVFileDirectory> self = std::static_pointer_cast<IVFileDirectory>(shared_from_this());
    const std::weak_ptr<FolderContents> contents = m_contents;
    const auto tell = [self, contents](auto work) {
        onMainThread([=] {
            const auto directory = self.lock();
            if (directory && directory->m_contents && directory->m_contents == contents.lock())
                work(*directory);
        });
    };

    FolderReader::Task task;
    describe(task);
    task.wantsImages = isScanned();
    task.isNewList = std::exchange(m_hasNewList, false) && !m_changes;
    task.changed = std::exchange(m_changes, std::nullopt).value_or(QuarvQueue::Names());
    task.tellChange = [self](const QuarvQueue::Names &paths) {
        if (const auto directory = self.lock())
            directory->addNews(paths);
    };
    task.deliver = [tell](const FolderNews &news) {
        tell([news](IVFileDirectory &directory) { directory.take(news); });
    };

    const std::filesystem::path place = task.folder ? task.folder.path() : path();
    m_reading = root().readersOf(place).addOperation(
        [tell, task, contents = m_contents, &watcher = root().watcher()](std::stop_token stop) mutable {
            const auto start = std::chrono::steady_clock::now();
            task.stop = stop;
            const State state = FolderReader(watcher, *contents, task).read();
            auto duration = std::chrono::duration_cast<std::chrono::milliseconds>(
                std::chrono::steady_clock::now() - start);
            if (!contents->resting.empty())
                duration = {}; // they are soon looked at again
            tell([=, isWatched = contents->isWatched, hasImages = task.wantsImages](
                     IVFileDirectory &directory) {
                // A scan that began during a listing of subfolders is still to come.
                const bool isEnough = hasImages || !directory.isScanned();
                directory.finish(isEnough ? state : State::Reading, isWatched, duration);
            });
        });
}

void IVFileDirectory::take(const FolderNews &news)
{
    m_mayHaveLostImages |= !news.removed.isEmpty();
    if (news.folders) {
        DirectoryList directories;
        for (const SearchFile &file : news.searchFiles) {
            if (root().directoriesOfSearchFile)
                directories += root().directoriesOfSearchFile(file);
        }
        setDirectories(directories + root().directoriesOf(*news.folders));
    }
    root().checkFailedImages(news.added);
    changeImages(news.added, news.updated, news.removed);
}

void IVFileDirectory::finish(State state, bool isWatched, std::chrono::milliseconds duration)
{
    m_reading.reset();
    if (state != State::Reading)
        readingEnded(state, !m_hasNewList);
    if (m_reading) // by the doing of whoever was told
        return;
    if (!isWanted())
        letGo();
    else if (m_changes || m_hasNewList)
        read();
    else if (!isWatched)
        m_poll.start(std::max(pollInterval, pollShare * duration));
}
