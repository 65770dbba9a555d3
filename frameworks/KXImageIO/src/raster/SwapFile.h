#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <span>
#include <vector>

namespace KXImageIO {

// Names the file that takes the tiles for which memory has no room. Call it before the first picture is
// opened, with a name that belongs to this process: a file left behind there is replaced, and deleted at
// exit.
void ImageIOSetSwapFilePath(const std::filesystem::path &path);

// Raw tiles without a header, made when the first one comes. Without a path it has no name. Failures are
// thrown as std::system_error.
class SwapFile {
public:
    SwapFile() = default;
    ~SwapFile();
    SwapFile(const SwapFile &) = delete;
    SwapFile &operator=(const SwapFile &) = delete;

    void setPath(const std::filesystem::path &path);
    uint64_t freeBytes(); // of its disk

    // A free place for so many bytes.
    int64_t reserve(size_t bytes);
    void release(int64_t offset, size_t bytes);

    // Different places may be written and read at the same time.
    void write(int64_t offset, std::span<const std::byte> bytes);
    void read(int64_t offset, std::span<std::byte> bytes);

private:
    void open();

    std::mutex m_mutex;
    std::filesystem::path m_path;
    int m_file = -1;
    int64_t m_end = 0;
    std::map<size_t, std::vector<int64_t>> m_free; // by size
};

} // namespace KXImageIO
