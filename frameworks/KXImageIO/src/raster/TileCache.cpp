/*
 * Decides which tiles stay in memory. A UsedTile calls use when made and leave when destroyed; in
 * between its tile is in m_used, where makeRoom doesn't look. The last leave puts it at the end of
 * m_idle, and makeRoom evicts from the front, saving a tile first if it has changed. One mutex
 * guards the lists and the tiles' fields. It is released during transfers, when m_moving keeps
 * other threads off the tile.
 */
#include "TileCache.h"

#include <iostream>

namespace KXImageIO {

Tile::~Tile()
{
    TileCache::shared().forget(*this);
}

UsedTile::UsedTile(Tile &tile, bool toWrite)
    : m_tile(&tile)
    , m_pixels(TileCache::shared().use(tile, toWrite))
{
}

UsedTile::~UsedTile()
{
    if (m_tile)
        TileCache::shared().leave(*m_tile);
}

TileCache &TileCache::shared()
{
    static TileCache cache;
    return cache;
}

void TileCache::setLimit(size_t bytes)
{
    Lock lock(m_mutex);
    m_limit = bytes;
    makeRoom(lock);
}

bool TileCache::hasRoomFor(uint64_t bytes)
{
    constexpr int share = 4;
    Lock lock(m_mutex);
    const size_t inMemory = m_limit;
    lock.unlock();
    // The first test also keeps the subtraction from wrapping below 0. With a limit of 512 MiB and
    // 4 GiB free on the disk, pictures of up to 1.5 GiB have room.
    return bytes <= inMemory || bytes - inMemory <= m_swapFile.freeBytes() / share;
}

std::byte *TileCache::use(Tile &tile, bool toWrite)
{
    Lock lock(m_mutex);
    m_moved.wait(lock, [&] { return !tile.m_moving; });
    if (!tile.m_memory)
        load(tile, lock);
    else if (tile.m_users == 0)
        m_used.splice(m_used.end(), m_idle, tile.m_place);
    ++tile.m_users;
    // A reader must not clear the mark of an earlier writer; a successful save does that.
    tile.m_changed |= toWrite;
    return tile.m_memory;
}

void TileCache::leave(Tile &tile)
{
    Lock lock(m_mutex);
    if (--tile.m_users > 0)
        return;
    m_idle.splice(m_idle.end(), m_used, tile.m_place);
    makeRoom(lock);
}

void TileCache::forget(Tile &tile)
{
    Lock lock(m_mutex);
    m_moved.wait(lock, [&] { return !tile.m_moving; });
    if (tile.m_memory) {
        // freeMemory erases from m_used, so the tile has to be there. Splicing keeps m_place
        // valid.
        m_used.splice(m_used.end(), m_idle, tile.m_place);
        freeMemory(tile);
    }
    lock.unlock();
    if (tile.m_swapped)
        m_swapFile.release(*tile.m_swapped, tile.m_bytes);
}

// Others wait for the tile while it moves, and use the cache meanwhile.
template <typename Move> void TileCache::moveUnlocked(Tile &tile, Lock &lock, Move move)
{
    tile.m_moving = true;
    lock.unlock();
    // Takes the lock again before the mark is cleared, and the caller keeps it. Waiting threads
    // thus see the tile only after the caller has freed it or put it back in a list.
    const auto done = [&] {
        lock.lock();
        tile.m_moving = false;
        m_moved.notify_all();
    };
    try {
        move();
    } catch (...) {
        done();
        throw;
    }
    done();
}

void TileCache::load(Tile &tile, Lock &lock)
{
    // In m_used from the start, so that no other thread evicts the tile while the lock is released
    // for reading.
    tile.m_place = m_used.insert(m_used.end(), &tile);
    try {
        tile.m_memory = m_memory.allocate(tile.m_bytes);
    } catch (...) {
        m_used.erase(tile.m_place);
        throw;
    }
    m_bytes += TileMemory::rounded(tile.m_bytes);
    if (!tile.m_swapped)
        return;
    try {
        moveUnlocked(tile, lock, [&] { m_swapFile.read(*tile.m_swapped, {tile.m_memory, tile.m_bytes}); });
    } catch (...) {
        freeMemory(tile);
        throw;
    }
}

void TileCache::makeRoom(Lock &lock)
{
    // Both conditions may change while save releases the lock. Tiles in use can keep the total
    // above the limit.
    while (m_bytes > m_limit && !m_idle.empty()) {
        Tile &oldest = *m_idle.front();
        m_used.splice(m_used.end(), m_idle, oldest.m_place);
        if (oldest.m_changed && !save(oldest, lock)) {
            m_idle.splice(m_idle.end(), m_used, oldest.m_place);
            return;
        }
        freeMemory(oldest);
    }
}

// What can't be saved stays in memory.
bool TileCache::save(Tile &tile, Lock &lock)
{
    try {
        moveUnlocked(tile, lock, [&] {
            if (!tile.m_swapped)
                tile.m_swapped = m_swapFile.reserve(tile.m_bytes);
            m_swapFile.write(*tile.m_swapped, {tile.m_memory, tile.m_bytes});
        });
        // Nobody can have begun to write meanwhile, since use waits for a moving tile.
        tile.m_changed = false;
        return true;
    } catch (const std::exception &error) {
        if (!std::exchange(m_failureTold, true))
            std::cerr << "Pictures stay in memory, since the swap file fails: " << error.what() << '\n';
        return false;
    }
}

void TileCache::freeMemory(Tile &tile)
{
    m_used.erase(tile.m_place);
    m_memory.release(tile.m_memory, tile.m_bytes);
    m_bytes -= TileMemory::rounded(tile.m_bytes);
    tile.m_memory = nullptr;
}

} // namespace KXImageIO
