#pragma once

#include "SwapFile.h"
#include "TileMemory.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <optional>
#include <utility>

namespace KXImageIO {

class TileCache;

// A rectangle of pixels, in memory or in the swap file. All but the size belongs to the cache.
class Tile {
public:
    explicit Tile(size_t bytes)
        : m_bytes(bytes)
    {
    }
    ~Tile();
    Tile(const Tile &) = delete;
    Tile &operator=(const Tile &) = delete;

    size_t bytes() const { return m_bytes; }

private:
    friend class TileCache;

    const size_t m_bytes;
    std::byte *m_memory = nullptr;
    std::optional<int64_t> m_swapped; // its place in the swap file
    bool m_changed = false; // since it was written there
    bool m_moving = false; // to or from the swap file
    int m_users = 0;
    std::list<Tile *>::iterator m_place; // in one of the cache's lists, while in memory
};

// Keeps a tile in memory as long as it lives.
class UsedTile {
public:
    UsedTile(Tile &tile, bool toWrite);
    ~UsedTile();
    UsedTile(UsedTile &&other) noexcept
        : m_tile(std::exchange(other.m_tile, nullptr))
        , m_pixels(other.m_pixels)
    {
    }
    UsedTile &operator=(UsedTile &&other) noexcept
    {
        std::swap(m_tile, other.m_tile);
        std::swap(m_pixels, other.m_pixels);
        return *this;
    }

    std::byte *pixels() const { return m_pixels; }

private:
    Tile *m_tile;
    std::byte *m_pixels;
};

// Shares a fixed amount of memory among the tiles of all pictures. Those used least recently go to the swap
// file.
class TileCache {
public:
    static constexpr size_t defaultLimit = 512 * 1024 * 1024;

    static TileCache &shared();

    SwapFile &swapFile() { return m_swapFile; }
    void setLimit(size_t bytes);
    // In memory, and in a share of the disk that the swap file lies on.
    bool hasRoomFor(uint64_t bytes);

private:
    friend class Tile;
    friend class UsedTile;
    using Lock = std::unique_lock<std::mutex>;

    std::byte *use(Tile &tile, bool toWrite);
    void leave(Tile &tile);
    void forget(Tile &tile);

    void load(Tile &tile, Lock &lock);
    void makeRoom(Lock &lock);
    bool save(Tile &tile, Lock &lock);
    void freeMemory(Tile &tile);
    template <typename Move> void moveUnlocked(Tile &tile, Lock &lock, Move move);

    SwapFile m_swapFile;
    std::mutex m_mutex;
    std::condition_variable m_moved;
    TileMemory m_memory;
    size_t m_limit = defaultLimit;
    size_t m_bytes = 0; // in memory
    // The tiles in memory: those in use, and the others, least recently used first.
    std::list<Tile *> m_used;
    std::list<Tile *> m_idle;
    bool m_failureTold = false;
};

} // namespace KXImageIO
