#pragma once

#include "FolderReader.h"
#include "IVDirectory.h"

#include <utility>

#include <QDeadlineTimer>
#include <QTimer>

// A directory whose images are files. A FolderReader looks at them on a worker, one reading at a time.
class IVFileDirectory : public IVDirectory {
public:
    ~IVFileDirectory() override;

    void refresh() override { refreshPaths({}); }
    // Looks at these files or folders again; without any, at everything.
    virtual void refreshPaths(const QuarvQueue::Names &paths);

protected:
    explicit IVFileDirectory(IVDirectoryRoot &root);

    void scanBegan() override;
    void scanEnded() override;

    virtual bool isWanted() const { return isScanned(); }
    virtual void letGo(); // when it isn't
    // Says what the next reading is to read.
    virtual void describe(FolderReader::Task &task) = 0;
    virtual void readingEnded(State state, bool isLast) = 0;
    // Another reading, which needn't look at what is known.
    void readNewList();
    // Whether images may have gone since the last question.
    bool takeLoss() { return std::exchange(m_mayHaveLostImages, false); }

private:
    void addNews(QuarvQueue::Names paths);
    void tellNews();
    void read();
    void take(const FolderNews &news);
    void finish(State state, bool isWatched, std::chrono::milliseconds duration);

    std::shared_ptr<FolderContents> m_contents; // the reader's, while one is at work
    std::optional<std::stop_source> m_reading;
    std::optional<QuarvQueue::Names> m_changes; // for the next reading
    std::optional<QuarvQueue::Names> m_news; // of what others have changed
    QTimer m_pause; // until they are told
    QDeadlineTimer m_longestWait; // for the next ones
    bool m_hasNewList = false;
    bool m_mayHaveLostImages = false;
    QTimer m_poll; // where changes can't be watched
    bool m_isPollDue = false; // after the pause
};
