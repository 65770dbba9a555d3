#pragma once

#include "DecoderMemory.h"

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
        uint64_t bytes;
        int secondsForFrame; // of a processor
    };

    // Runs one of the library's own decoders, which reads the file from its standard input and writes pixels
    // to its standard output. Its first arguments are the limits, in megabytes and seconds. Waits until there
    // is room beside the other decoders.
    DecoderProcess(const std::string &decoder, const Limits &limits,
        const std::vector<std::string> &arguments, std::span<const uint8_t> file,
        const std::stop_token &stop);
    // Ends it.
    ~DecoderProcess();
    DecoderProcess(const DecoderProcess &) = delete;
    DecoderProcess &operator=(const DecoderProcess &) = delete;

    // Throws EndOfData when fewer bytes come.
    void read(void *destination, size_t count);
    // Waits for its end, and answers whether it has decoded the whole file.
    bool succeeds();

private:
    const DecoderMemory m_memory;
    pid_t m_process = -1;
    int m_output = -1;
    std::optional<std::stop_callback<std::function<void()>>> m_stop;
};

} // namespace KXImageIO
