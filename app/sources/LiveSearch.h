#pragma once

#include "SearchWalk.h"

#include <QObject>
#include <QTimer>

class IVDirectoryRoot;

// Finds the files that match a query, and keeps the answer true for as long as it lives. On the main thread.
// What no watch tells (SearchWatches), and what other computers do, shows at the next opening or refresh.
class LiveSearch : public QObject {
    Q_OBJECT
public:
    LiveSearch(
        IVDirectoryRoot &root, SearchQuery query, SearchScope scope, const std::filesystem::path &index);
    ~LiveSearch() override;

Q_SIGNALS:
    void found(const SearchNews &news);

private:
    using Step = void (SearchWalk::*)(const std::stop_token &);

    void followOwnChanges();
    void addChanges(const QuarvQueue::Names &paths, SearchWalk::Origin origin);
    void start(Step step);

    IVDirectoryRoot &m_root;
    std::shared_ptr<SearchWalk> m_walk;
    std::optional<std::stop_source> m_work;
    QuarvQueue::Names m_edited;
    QuarvQueue::Names m_otherNames; // of the same files
    QTimer m_editsWritten;
};
