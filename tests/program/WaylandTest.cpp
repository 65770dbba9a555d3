#include "ProgramTest.h"

#include <csignal>

#include <sys/wait.h>

namespace {

using WaylandTest = ProgramTest;

TEST_F(WaylandTest, OpensAFolderOnADesktopWithoutX11)
{
    makePhoto("apple.jpg");
    unsetenv("DISPLAY");
    const pid_t desktop =
        run("exec weston --backend=headless-backend.so --shell=kiosk-shell.so --socket=desk --log=.weston");
    EXPECT_TRUE(comesTrue([&] { return std::filesystem::exists(home / ".XDG_RUNTIME_DIR/desk"); }));

    // The library of the protocol prints all that the program says to the desktop.
    const pid_t vosk = run("ASAN_OPTIONS=detect_leaks=0 XDG_SESSION_TYPE=wayland WAYLAND_DISPLAY=desk "
                           "WAYLAND_DEBUG=client QT_QPA_PLATFORM=wayland exec "
        + program + " Pictures 2>.said");
    const auto says = [&](const std::string &words) {
        return comesTrue([&] { return readFile(home / ".said").find(words) != std::string::npos; });
    };
    EXPECT_TRUE(says("set_title(\"Pictures")) << readFile(home / ".said");
    EXPECT_TRUE(says(".attach(wl_buffer"));

    int status = -1;
    ::kill(vosk, SIGTERM);
    if (!comesTrue([&] { return waitpid(vosk, &status, WNOHANG) == vosk; }))
        end(vosk);
    EXPECT_EQ(status, 0);
    end(desktop);
}

TEST_F(WaylandTest, SaysInOneSentenceThatThereIsNoDesktop)
{
    unsetenv("DISPLAY");
    for (const std::string place : {"-u WAYLAND_DISPLAY", "WAYLAND_DISPLAY=gone", "DISPLAY=:999"}) {
        EXPECT_EQ(output("env -u QT_QPA_PLATFORM " + place + " " + program + " 2>&1; echo $?"),
            "Vosk needs a desktop, and neither DISPLAY nor WAYLAND_DISPLAY leads to one.\n1\n")
            << place;
    }
}

} // namespace
