#pragma once

#include <filesystem>

#include "FileDescriptor.h"

// The file "name.lock" says who uses a file that only one process at a time may use. The system gives the
// lock back when its process ends, however it ends. Errors throw std::filesystem::filesystem_error.
class LockFile {
public:
    explicit LockFile(const std::filesystem::path &locked);
    ~LockFile();
    LockFile(const LockFile &) = delete;
    LockFile &operator=(const LockFile &) = delete;

    // False when somebody else has it: another process, another machine that shares the folder, or nobody
    // knows who.
    bool lock();
    // Takes it from whoever has it.
    void takeOver();
    // Leaves the lock alone when somebody took it over.
    void unlock();

private:
    void writeHolder(int file) const;

    std::filesystem::path m_path;
    FileDescriptor m_file;
};
