#pragma once

#include <cstddef>
#include <vector>

namespace KXImageIO {

// Memory for tiles, cut from blocks that the system can back with large pages: filling ordinary pages for the
// first time takes longer than writing the pixels. Not safe for threads.
class TileMemory {
public:
    TileMemory() = default;
    ~TileMemory();
    TileMemory(const TileMemory &) = delete;
    TileMemory &operator=(const TileMemory &) = delete;

    // What a tile of so many bytes takes.
    static size_t rounded(size_t bytes) { return (bytes + unit - 1) / unit * unit; }

    // Throws std::bad_alloc.
    std::byte *allocate(size_t bytes);
    void release(std::byte *memory, size_t bytes);

private:
    static constexpr size_t unit = 16 * 1024;
    static constexpr size_t largePage = 2 * 1024 * 1024;
    static constexpr size_t blockBytes = 16 * largePage;
    // Free blocks that stay for the next picture.
    static constexpr size_t spareBlocks = 4;

    struct Block {
        std::byte *memory;
        std::vector<bool> used; // by units
        size_t usedUnits = 0;
    };

    static std::byte *takeUnits(Block &block, size_t units);
    static Block newBlock(size_t bytes);
    void dropSpareBlocks();

    std::vector<Block> m_blocks;
};

} // namespace KXImageIO
