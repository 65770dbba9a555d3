#include "DecoderProcess.h"

#include "IOStream.h"
#include "killedDecoders.h"
#include "startDecoder.h"

#include <chrono>
#include <thread>
#include <tuple>
#include <utility>

#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace KXImageIO {

DecoderProcess::DecoderProcess(const std::string &decoder, const Limits &limits,
    const std::vector<std::string> &arguments, std::span<const uint8_t> file, size_t frameBytes,
    const std::stop_token &stop)
    : m_memory((limits.bytes + frameBytes) / 2, stop) // as much as sound pictures take
    , m_shared(file, frameBytes)
{
    std::vector<std::string> all{std::to_string(limits.bytes >> 20), std::to_string(limits.secondsForFrame),
        std::to_string(file.size()), std::to_string(m_shared.startOfRoom())};
    all.insert(all.end(), arguments.begin(), arguments.end());

    std::tie(m_process, m_socket) = startDecoder(decoder, all, m_shared.descriptor());
    m_stop.emplace(stop, [this] { kill(m_process, SIGKILL); });
}

DecoderProcess::~DecoderProcess()
{
    m_stop.reset(); // the number of an ended process may go to another one
    ::close(m_socket);
    kill(m_process, SIGKILL);
    while (waitpid(m_process, nullptr, 0) < 0 && errno == EINTR) { }
}

std::span<const uint8_t> DecoderProcess::nextFrame()
{
    releaseFrame();
    char byte = 0;
    ssize_t count = 0;
    while ((count = recv(m_socket, &byte, 1, 0)) < 0 && errno == EINTR) { }
    if (count != 1 && wasKilled()) {
        ++killedDecoders;
        throw std::runtime_error("The decoder was killed");
    }
    if (count != 1)
        throw EndOfData("The picture is damaged, or larger than its file can hold");
    m_hasFrame = true;
    return m_shared.room();
}

// The process waits to write the next one there. It may have ended.
void DecoderProcess::releaseFrame()
{
    if (std::exchange(m_hasFrame, false))
        (void)!send(m_socket, "", 1, MSG_NOSIGNAL);
}

// By nobody here. A file that has taken its decoder over may have let go of the socket and stay.
bool DecoderProcess::wasKilled() const
{
    siginfo_t end{};
    for (int attempt = 0; attempt < 1000 && !end.si_pid; ++attempt) {
        std::this_thread::sleep_for(std::chrono::milliseconds(attempt > 0));
        waitid(P_PID, id_t(m_process), &end, WEXITED | WNOWAIT | WNOHANG);
    }
    return end.si_code == CLD_KILLED && end.si_status == SIGKILL;
}

bool DecoderProcess::succeeds()
{
    releaseFrame();
    siginfo_t end{};
    while (waitid(P_PID, id_t(m_process), &end, WEXITED | WNOWAIT) < 0 && errno == EINTR) { }
    return end.si_code == CLD_EXITED && end.si_status == EXIT_SUCCESS;
}

} // namespace KXImageIO
