#pragma once

#include <atomic>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

#include <fcntl.h>

namespace KXImageIO {

inline int followLinks(const std::filesystem::path &path, int flags)
{
    return open(path.c_str(), flags);
}

// How files are opened. Whoever knows links that must not be followed sets another way.
inline std::atomic openFile = &followLinks;

// Opens a file to be read. A pipe or a device of that name keeps nobody waiting; another program that has a
// lease on the file, such as a file server, gets a moment to give it up. Below 0 when that fails.
inline int openPromptly(const std::filesystem::path &path)
{
    using std::chrono::steady_clock;
    const auto end = steady_clock::now() + std::chrono::milliseconds(500);
    for (;;) {
        const int file = openFile.load()(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (file >= 0 || errno != EWOULDBLOCK || steady_clock::now() > end)
            return file;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

} // namespace KXImageIO
