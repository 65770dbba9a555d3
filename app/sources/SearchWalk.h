#pragma once

#include "FolderIndexer.h"
#include "SearchQuery.h"
#include "SearchScope.h"
#include "SearchWatches.h"

#include <chrono>
#include <deque>
#include <mutex>

struct SearchNews {
    std::vector<std::string> hits; // all of them
    QuarvQueue::Names changed; // hits, or their companions, that are not as they were
    bool isComplete = false; // every folder was looked at
};

// What a search does on its worker: it answers from the index, then walks its scope and corrects both. One
// worker at a time calls recall and work; any thread may add changes.
// It opens only files that have changed since they were indexed, or whose companions have.
class SearchWalk {
public:
    using Deliver = std::function<void(const SearchNews &)>;

    SearchWalk(SearchQuery query, SearchScope scope, const std::filesystem::path &index,
        SearchWatches watches, Deliver deliver);

    // First. Delivers the hits that are known.
    void recall(const std::stop_token &stop);
    // Until nothing is left to look at. Changes go before the rest of the walk.
    void work(const std::stop_token &stop);

    // Paths of files and folders. What the program did itself counts only where no watch tells it.
    enum Origin { Watched, Own };
    void addChanges(const QuarvQueue::Names &paths, Origin origin);
    bool hasChanges() const;

private:
    using Clock = std::chrono::steady_clock;
    struct Folder {
        IndexedFiles files;
        std::vector<std::string> hits; // names
        bool isMet = false; // it was read, or waits for that
    };
    using Folders = std::map<std::string, Folder>;

    bool takeChanges(const std::stop_token &stop);
    void meet(const std::string &path);
    void read(const std::string &path, const std::stop_token &stop);
    void setFiles(const std::string &path, Folder &folder, IndexedFiles files);
    void findHits(Folder &folder);
    void forgetOthers(const std::string &path, const std::set<std::string> &subfolders);
    static SearchWatches::Rank rankOf(const Folder &folder);
    void deliver(bool isComplete);

    SearchQuery m_query;
    SearchScope m_scope;
    SearchIndex m_index;
    SearchWatches m_watches;
    FileCrew m_crew{DiskQueues::Manners::Nice};
    const Deliver m_deliver;

    Folders m_folders;
    std::deque<std::string> m_waiting;
    QuarvQueue::Names m_changed; // for the next news
    bool m_hasNews = false;
    bool m_isComplete = false;
    Clock::time_point m_nextDelivery;

    mutable std::mutex m_mutex;
    std::array<QuarvQueue::Names, 2> m_changes; // by origin
};
