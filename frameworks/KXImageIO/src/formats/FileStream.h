#pragma once

#include "IOStream.h"

#include <filesystem>

namespace KXImageIO {

// A file on disk, read through a window that serves readers who take a few bytes at a time. It isn't mapped:
// a mapped file that another program cuts short would end this one.
class FileStream : public IOStream {
public:
    // Throws std::system_error when the file can't be opened. For whoever wants little more than its
    // beginning, that comes at once and nothing else is read ahead.
    explicit FileStream(
        const std::filesystem::path &path, std::stop_token stop = {}, bool wantsBeginning = false);
    ~FileStream() override;

    size_t read(void *destination, size_t count) override;
    void seek(int64_t position) override { m_position = position; }
    int64_t tell() const override { return m_position; }
    int64_t size() const override;
    std::string openPath() const override { return "/proc/self/fd/" + std::to_string(m_descriptor); }

private:
    void moveWindow(size_t needed);
    size_t readFromDisk(void *destination, size_t count, int64_t position) const;

    const size_t m_windowSize;
    int m_descriptor = -1;
    int64_t m_position = 0;
    std::vector<uint8_t> m_window;
    int64_t m_windowStart = 0;
};

} // namespace KXImageIO
