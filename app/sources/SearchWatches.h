#pragma once

#include "QuarvQueue.h"

#include <array>

// The folders that a search watches. The system has only so many watches for all programs, so the folders
// that matter most get them. For one thread at a time.
class SearchWatches {
public:
    enum Rank { Empty, WithPictures, WithHits };
    static constexpr size_t usualLimit = 4000;

    // The function is told paths, on the main thread.
    SearchWatches(QuarvQueue &watcher, QuarvQueue::Changed changed, size_t limit = usualLimit);

    // Where there is room, or a folder of a lower rank makes room.
    void watch(const std::string &folder, Rank rank);
    void remove(const std::string &folder);
    bool contains(const std::string &folder) const;

private:
    using Watches = std::map<std::string, std::shared_ptr<QuarvQueue::Watch>>;

    bool makeRoom(Rank rank);

    QuarvQueue &m_watcher;
    const QuarvQueue::Changed m_changed;
    const size_t m_limit;
    std::array<Watches, WithHits + 1> m_watches; // by rank
};
