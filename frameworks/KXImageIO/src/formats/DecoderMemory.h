#pragma once

#include <cstdint>
#include <stop_token>
#include <thread>

namespace KXImageIO {

// Room for what a decoder keeps in memory: a whole picture, or its whole file. All decoders share one
// gigabyte for pictures, and half of one for files. Whoever finds no room waits, and what needs more than
// that is there alone; but no file takes more than a quarter of the computer's memory.
class DecoderMemory {
public:
    enum Use { Picture, File };

    // Throws when there will never be room, or the load must stop before. A thread takes what it needs for a
    // file first, and gets more for the same use without waiting: so none waits for another that waits for
    // it.
    DecoderMemory(uint64_t bytes, const std::stop_token &stop, Use use = Picture);
    ~DecoderMemory();
    DecoderMemory(const DecoderMemory &) = delete;
    DecoderMemory &operator=(const DecoderMemory &) = delete;

private:
    struct Budget;
    static Budget budgets[];

    Budget &m_budget;
    const uint64_t m_bytes;
    const std::thread::id m_holder = std::this_thread::get_id();
};

} // namespace KXImageIO
