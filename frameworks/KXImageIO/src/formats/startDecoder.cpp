#include "startDecoder.h"

#include <filesystem>
#include <stdexcept>

#include <fcntl.h>
#include <spawn.h>
#include <unistd.h>

namespace KXImageIO {

// The build says where they stand, seen from the program's folder.
static std::string pathOf(const std::string &decoder)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    return program.parent_path() / KXIMAGEIO_DECODERS / decoder;
}

pid_t startDecoder(
    const std::string &decoder, const std::vector<std::string> &arguments, int input, int output)
{
    std::vector<char *> pointers{const_cast<char *>(decoder.c_str())};
    for (const std::string &argument : arguments)
        pointers.push_back(const_cast<char *>(argument.c_str()));
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t process = -1;
    const int error =
        posix_spawn(&process, pathOf(decoder).c_str(), &actions, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0)
        throw std::runtime_error("The decoder " + decoder + " is missing");
    return process;
}

} // namespace KXImageIO
