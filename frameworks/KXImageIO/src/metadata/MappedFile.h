#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace KXImageIO {

// The bytes of a file, of which only those that are looked at are read from the disk. They belong to one
// thread, and a thread has one such file at a time. When the file is cut short or its disk is pulled out
// meanwhile, the rest reads as zeros, where the system would else end the program.
class MappedFile {
public:
    // Throws std::system_error when there is nothing to read.
    explicit MappedFile(const std::filesystem::path &path);
    ~MappedFile();
    MappedFile(const MappedFile &) = delete;
    MappedFile &operator=(const MappedFile &) = delete;

    std::span<const uint8_t> bytes() const { return m_bytes; }

private:
    std::span<uint8_t> m_bytes;
};

} // namespace KXImageIO
