#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace KXImageIO {

// Memory that another process can map through its descriptor: a copy of some bytes, and behind them room that
// only the other one fills. Neither can make it shorter, or the other one would end when it looks there.
class SharedMemory {
public:
    // Throws std::system_error when there is too little.
    explicit SharedMemory(std::span<const uint8_t> bytes, size_t room = 0);
    ~SharedMemory();
    SharedMemory(const SharedMemory &) = delete;
    SharedMemory &operator=(const SharedMemory &) = delete;

    int descriptor() const { return m_descriptor; }
    size_t startOfRoom() const { return m_startOfRoom; }
    std::span<const uint8_t> room() const { return m_room; }

private:
    const size_t m_startOfRoom;
    int m_descriptor = -1;
    std::span<const uint8_t> m_room;
};

} // namespace KXImageIO
