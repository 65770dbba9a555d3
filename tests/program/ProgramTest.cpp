#include "ProgramTest.h"

#include <chrono>
#include <csignal>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::string printed(const std::string &command)
{
    std::string text;
    FILE *pipe = popen((command + " 2>/dev/null").c_str(), "r");
    for (int c; (c = fgetc(pipe)) != EOF;)
        text += char(c);
    pclose(pipe);
    return text;
}

void end(pid_t process)
{
    if (process <= 0)
        return;
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
}

} // namespace

ProgramTest::ProgramTest()
{
    std::filesystem::create_directory(photos);
    setenv("HOME", home.path().c_str(), 1);
    for (const char *name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) {
        const std::filesystem::path folder = home / ("." + std::string(name));
        std::filesystem::create_directory(folder);
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
        setenv(name, folder.c_str(), 1);
    }
    // The screen chooses a free number and tells it.
    const std::string number = home / ".screen";
    m_screen = run("exec Xvfb -displayfd 3 -screen 0 1280x800x24 3>" + quoted(number));
    EXPECT_TRUE(comesTrue([&] { return readFile(number).ends_with('\n'); }));
    const std::string screen = readFile(number);
    setenv("DISPLAY", (":" + screen.substr(0, screen.size() - 1)).c_str(), 1);
    m_windowManager = run("exec openbox");
}

ProgramTest::~ProgramTest()
{
    end(m_program);
    end(m_windowManager);
    end(m_screen);
}

bool ProgramTest::comesTrue(const std::function<bool()> &condition)
{
    const auto start = std::chrono::steady_clock::now();
    while (!condition()) {
        if (std::chrono::steady_clock::now() - start > 60s)
            return false;
        std::this_thread::sleep_for(20ms);
    }
    return true;
}

pid_t ProgramTest::run(const std::string &command) const
{
    const pid_t process = fork();
    if (process == 0) {
        execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
        _exit(127);
    }
    return process;
}

void ProgramTest::makePhoto(const std::string &name, const std::string &color) const
{
    output("convert -size 300x200 gradient:white-" + color + ' ' + quoted(photos / name));
}

void ProgramTest::start(const std::string &arguments, const std::string &title)
{
    m_program = run("ASAN_OPTIONS=detect_leaks=0 QT_QPA_PLATFORM=xcb exec " VOSK_PROGRAM " " + arguments
        + " 2>" + quoted(home / ".messages"));
    expectWindow(title);
}

void ProgramTest::expectWindow(const std::string &title) const
{
    const std::string active = "xdotool getactivewindow getwindowname";
    const std::string name = title.empty() ? "Vosk\n" : title + " — Vosk\n";
    const auto isShown = [&] { return printed(active) == name; };
    EXPECT_TRUE(comesTrue([&] { return hasEnded() || isShown(); }) && isShown())
        << "The window is " << printed(active) << "and not " << title << '\n'
        << readFile(home / ".messages");
}

void ProgramTest::press(const std::string &keys) const
{
    output("xdotool key " + keys);
}

void ProgramTest::type(const std::string &text) const
{
    output("xdotool type " + quoted(text));
}

bool ProgramTest::hasEnded() const
{
    siginfo_t info = {};
    waitid(P_PID, id_t(m_program), &info, WEXITED | WNOHANG | WNOWAIT);
    return info.si_pid == m_program;
}

int ProgramTest::wait()
{
    int status = 0;
    EXPECT_TRUE(comesTrue([&] { return waitpid(m_program, &status, WNOHANG) == m_program; }));
    m_program = 0;
    return status;
}

int ProgramTest::quit()
{
    press("ctrl+q");
    return wait();
}
