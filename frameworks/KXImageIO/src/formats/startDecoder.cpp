#include "startDecoder.h"

#include <filesystem>
#include <system_error>

#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <unistd.h>

namespace KXImageIO {

// The build says where they stand, seen from the program's folder. An update may have replaced the program.
std::string pathOfPart(const std::string &name)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    return program.parent_path() / KXIMAGEIO_DECODERS / name;
}

std::array<int, 2> socketPair()
{
    std::array<int, 2> sockets;
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets.data()) != 0)
        throw std::system_error(errno, std::generic_category(), "socketpair");
    return sockets;
}

std::pair<pid_t, int> startDecoder(
    const std::string &decoder, const std::vector<std::string> &arguments, int input)
{
    const std::string path = pathOfPart(decoder);
    std::vector<char *> pointers{const_cast<char *>(decoder.c_str())};
    for (const std::string &argument : arguments)
        pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);

    const auto [ours, its] = socketPair();
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input < 0 ? its : input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, its, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t process = -1;
    const int error = posix_spawn(&process, path.c_str(), &actions, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    ::close(its);
    if (error != 0) {
        ::close(ours);
        throw std::runtime_error("The decoder " + decoder + " is missing");
    }
    return {process, ours};
}

} // namespace KXImageIO
