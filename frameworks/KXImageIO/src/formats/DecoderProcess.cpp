#include "DecoderProcess.h"

#include "IOStream.h"

#include <filesystem>
#include <system_error>

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace KXImageIO {

namespace {

int checked(int result, const char *what)
{
    if (result < 0)
        throw std::system_error(errno, std::generic_category(), what);
    return result;
}

struct Descriptor {
    ~Descriptor() { ::close(number); }
    const int number;
};

void writeAll(int descriptor, std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = ::write(descriptor, bytes.data(), bytes.size());
        if (count < 0)
            throw std::system_error(errno, std::generic_category(), "write");
        bytes = bytes.subspan(size_t(count));
    }
}

// The build says where they stand, seen from the program's folder.
std::string pathOf(const std::string &decoder)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    return program.parent_path() / KXIMAGEIO_DECODERS / decoder;
}

// Answers none when there is no such program.
pid_t start(const std::string &path, std::vector<std::string> arguments, int input, int output)
{
    std::vector<char *> pointers;
    for (std::string &argument : arguments)
        pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t process = -1;
    const int error = posix_spawn(&process, path.c_str(), &actions, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    return error == 0 ? process : -1;
}

} // namespace

DecoderProcess::DecoderProcess(const std::string &decoder, const Limits &limits,
    const std::vector<std::string> &arguments, std::span<const uint8_t> file, const std::stop_token &stop)
    : m_memory(limits.bytes / 2, stop) // as much as sound pictures take
{
    const Descriptor input{checked(memfd_create("picture", MFD_CLOEXEC), "memfd_create")};
    writeAll(input.number, file);
    int pipe[2];
    checked(pipe2(pipe, O_CLOEXEC), "pipe2");
    m_output = pipe[0];
    const Descriptor output{pipe[1]};

    std::vector<std::string> all{
        decoder, std::to_string(limits.bytes >> 20), std::to_string(limits.secondsForFrame)};
    all.insert(all.end(), arguments.begin(), arguments.end());
    m_process = start(pathOf(decoder), std::move(all), input.number, output.number);
    if (m_process < 0) {
        ::close(m_output);
        throw std::runtime_error("The decoder " + decoder + " is missing");
    }
    m_stop.emplace(stop, [this] { kill(m_process, SIGKILL); });
}

DecoderProcess::~DecoderProcess()
{
    m_stop.reset(); // the number of an ended process may go to another one
    ::close(m_output);
    kill(m_process, SIGKILL);
    while (waitpid(m_process, nullptr, 0) < 0 && errno == EINTR) { }
}

void DecoderProcess::read(void *destination, size_t count)
{
    auto *to = static_cast<uint8_t *>(destination);
    while (count > 0) {
        const ssize_t part = ::read(m_output, to, count);
        if (part < 0 && errno == EINTR)
            continue;
        if (part <= 0)
            throw EndOfData("The picture is damaged, or larger than its file can hold");
        to += part;
        count -= size_t(part);
    }
}

bool DecoderProcess::succeeds()
{
    siginfo_t end{};
    while (waitid(P_PID, id_t(m_process), &end, WEXITED | WNOWAIT) < 0 && errno == EINTR) { }
    return end.si_code == CLD_EXITED && end.si_status == EXIT_SUCCESS;
}

} // namespace KXImageIO
