/*
 * Hands out runs of 16 KiB units from mapped blocks, usually of 32 MiB, with one flag for each
 * unit. A request takes the first gap that fits in the first block that has one, or else a new
 * block. The size is not stored, so release must get the same one as allocate.
 */
#include "TileMemory.h"

#include <algorithm>
#include <memory>
#include <new>

#include <sys/mman.h>

namespace KXImageIO {

TileMemory::~TileMemory()
{
    for (const Block &block : m_blocks)
        munmap(block.memory, block.used.size() * unit);
}

std::byte *TileMemory::allocate(size_t bytes)
{
    // 100,000 bytes take 7 units, which are 114,688 bytes.
    const size_t units = rounded(bytes) / unit;
    for (Block &block : m_blocks) {
        if (std::byte *memory = takeUnits(block, units))
            return memory;
    }
    // Grows the vector before the block is mapped: if push_back had to allocate and failed, the
    // mapping would be lost.
    m_blocks.reserve(m_blocks.size() + 1);
    m_blocks.push_back(newBlock(std::max(bytes, blockBytes)));
    return takeUnits(m_blocks.back(), units);
}

void TileMemory::release(std::byte *memory, size_t bytes)
{
    const auto holdsIt = [memory](const Block &block) {
        return memory >= block.memory && memory < block.memory + block.used.size() * unit;
    };
    // The result is not checked, so the pointer must come from allocate.
    Block &block = *std::ranges::find_if(m_blocks, holdsIt);
    const size_t units = rounded(bytes) / unit;
    std::fill_n(block.used.begin() + (memory - block.memory) / unit, units, false);
    block.usedUnits -= units;
    if (block.usedUnits == 0)
        dropSpareBlocks();
}

// The first gap that is large enough.
std::byte *TileMemory::takeUnits(Block &block, size_t units)
{
    // Spares the search in a block that is too full. Enough free units may still lie scattered, so
    // the search can fail too.
    if (block.used.size() - block.usedUnits < units)
        return nullptr;
    const auto gap = std::search_n(block.used.begin(), block.used.end(), units, false);
    if (gap == block.used.end())
        return nullptr;
    std::fill_n(gap, units, true);
    block.usedUnits += units;
    return block.memory + (gap - block.used.begin()) * unit;
}

TileMemory::Block TileMemory::newBlock(size_t bytes)
{
    bytes = (bytes + largePage - 1) / largePage * largePage;
    Block block{.memory = nullptr, .used = std::vector<bool>(bytes / unit)};
    // The system aligns to small pages only, so ask for one large page more and give back what sticks out.
    void *mapped =
        mmap(nullptr, bytes + largePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED)
        throw std::bad_alloc();
    void *aligned = mapped;
    // std::align lowers space by what it skips. If it skips 0.5 MiB for a block of 32 MiB, space
    // becomes 33.5 MiB, and 0.5 MiB in front and 1.5 MiB behind go back.
    size_t space = bytes + largePage;
    block.memory = static_cast<std::byte *>(std::align(largePage, bytes, aligned, space));
    if (block.memory != mapped)
        munmap(mapped, bytes + largePage - space);
    munmap(block.memory + bytes, space - bytes);
    madvise(block.memory, bytes, MADV_HUGEPAGE);
    return block;
}

void TileMemory::dropSpareBlocks()
{
    size_t spare = 0;
    std::erase_if(m_blocks, [&](const Block &block) {
        // Only empty blocks of the usual size count as spare. Larger ones are unmapped as soon as
        // they are empty.
        if (block.usedUnits > 0 || (block.used.size() * unit == blockBytes && ++spare <= spareBlocks))
            return false;
        munmap(block.memory, block.used.size() * unit);
        return true;
    });
}

} // namespace KXImageIO
