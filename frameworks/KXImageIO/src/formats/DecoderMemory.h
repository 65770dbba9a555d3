#pragma once

#include <cstdint>
#include <stop_token>

namespace KXImageIO {

// Room for what a decoder keeps in memory: a whole picture, or its whole file. All decoders share one
// gigabyte for pictures, and half of one for files. Whoever finds no room waits, and what needs more than
// that is there alone; but no file takes more than a quarter of the computer's memory.
class DecoderMemory {
public:
    enum Use { Picture, File };

    // Throws when there will never be room, or the load must stop before. A thread holds one for each use at
    // most, and takes that for the file first: so none waits for another that waits for it.
    DecoderMemory(uint64_t bytes, const std::stop_token &stop, Use use = Picture);
    ~DecoderMemory();
    DecoderMemory(const DecoderMemory &) = delete;
    DecoderMemory &operator=(const DecoderMemory &) = delete;

private:
    struct Budget;
    static Budget budgets[];

    Budget &m_budget;
    const uint64_t m_bytes;
};

} // namespace KXImageIO
