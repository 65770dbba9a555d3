#include "Termination.h"

#include <csignal>
#include <cstdint>
#include <initializer_list>

#include <sys/eventfd.h>
#include <unistd.h>

namespace {

constexpr std::initializer_list<int> signals{SIGTERM, SIGINT, SIGHUP};

volatile sig_atomic_t event = -1;

// A signal may come at any point of the program, where hardly anything is allowed.
void tell(int)
{
    const uint64_t one = 1;
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(event, &one, sizeof one);
    errno = error;
}

void handle(void (*handler)(int))
{
    struct sigaction action = {};
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    for (int signal : signals)
        sigaction(signal, &action, nullptr);
}

} // namespace

Termination::Termination(std::function<void()> asked)
    : m_event(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))
    , m_notifier(m_event, QSocketNotifier::Read)
{
    QObject::connect(&m_notifier, &QSocketNotifier::activated, &m_notifier, [this, asked] {
        uint64_t count;
        if (read(m_event, &count, sizeof count) > 0)
            asked();
    });
    event = m_event;
    handle(tell);
}

Termination::~Termination()
{
    handle(SIG_DFL);
}
