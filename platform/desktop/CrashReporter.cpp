#include "CrashReporter.h"

#include <array>
#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr std::array faults{SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};
constexpr size_t spareStackSize = 64 << 10;

// Set before there is a handler, which can ask no object.
const char *markerPath = nullptr;
std::array<struct sigaction, NSIG> formerActions;

void leaveMarker(int signal, siginfo_t *info, void *)
{
    close(open(markerPath, O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
    sigaction(signal, &formerActions[signal], nullptr);
    // A faulty instruction is run again by itself, a signal that was sent is not.
    if (info->si_code <= 0)
        raise(signal);
}

} // namespace

CrashReporter::CrashReporter(const fs::path &marker)
    : m_marker(marker)
{
    std::error_code ignored;
    m_didLastRunCrash = fs::remove(m_marker, ignored);
    fs::create_directories(m_marker.parent_path(), ignored);

    markerPath = m_marker.c_str();
    struct sigaction action = {};
    action.sa_sigaction = leaveMarker;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (int signal : faults)
        sigaction(signal, &action, &formerActions[signal]);
}

CrashReporter::~CrashReporter()
{
    for (int signal : faults)
        sigaction(signal, &formerActions[signal], nullptr);
}

CrashReporter::SpareStack::SpareStack()
{
    stack_t present = {};
    if (sigaltstack(nullptr, &present) || !(present.ss_flags & SS_DISABLE))
        return;
    m_bytes = std::make_unique_for_overwrite<char[]>(spareStackSize);
    const stack_t spare{.ss_sp = m_bytes.get(), .ss_flags = 0, .ss_size = spareStackSize};
    sigaltstack(&spare, nullptr);
}

CrashReporter::SpareStack::~SpareStack()
{
    const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    if (m_bytes)
        sigaltstack(&none, nullptr);
}
