#pragma once

#include "DecoderMemory.h"
#include "SharedMemory.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

#include <sys/types.h>

namespace KXImageIO {

// Decodes a picture in a process of its own. Some codecs believe whatever a file claims, and end the program
// when there is no more memory: there they end nothing but themselves.
class DecoderProcess {
public:
    // The process may use no more.
    struct Limits {
        uint64_t bytes; // beside the pixels of a frame
        int secondsForFrame; // of a processor
    };

    // Runs one of the library's own decoders, which writes the pixels of each frame into memory that both
    // have. Its first arguments are the limits, in megabytes and seconds, the size of the file and where the
    // pixels begin. Waits until there is room beside the other decoders.
    DecoderProcess(const std::string &decoder, const Limits &limits,
        const std::vector<std::string> &arguments, std::span<const uint8_t> file, size_t frameBytes,
        const std::stop_token &stop);
    // Ends it.
    ~DecoderProcess();
    DecoderProcess(const DecoderProcess &) = delete;
    DecoderProcess &operator=(const DecoderProcess &) = delete;

    // Waits for the next frame, whose pixels stay until the next call. Throws EndOfData when none comes.
    std::span<const uint8_t> nextFrame();
    // Waits for its end, and answers whether it has decoded the whole file.
    bool succeeds();

private:
    void releaseFrame();
    bool wasKilled() const;

    const DecoderMemory m_memory;
    const SharedMemory m_shared;
    pid_t m_process = -1;
    int m_socket = -1;
    bool m_hasFrame = false;
    std::optional<std::stop_callback<std::function<void()>>> m_stop;
};

} // namespace KXImageIO
