#include "ProgramTest.h"

#include <csignal>
#include <cstdio>
#include <sstream>

#include <sys/wait.h>

namespace {

class WaylandTest : public ProgramTest {
protected:
    ~WaylandTest() override
    {
        end(m_vosk);
        end(m_desktop);
    }

    // The library of the protocol writes down all that the program says to the desktop.
    void start(const std::string &shell, const std::string &arguments)
    {
        unsetenv("DISPLAY");
        m_desktop = run("exec weston --backend=headless-backend.so --width=1000 --height=800 --shell=" + shell
            + " --socket=desk --log=.weston");
        EXPECT_TRUE(comesTrue([&] { return std::filesystem::exists(home / ".XDG_RUNTIME_DIR/desk"); }));
        m_vosk = run("exec " + command + arguments + " 2>.said");
    }

    std::string said() const { return readFile(home / ".said"); }
    void expectToSay(const std::string &words) const
    {
        EXPECT_TRUE(comesTrue([&] { return said().find(words) != std::string::npos; })) << said();
    }

    const std::string command = "env ASAN_OPTIONS=detect_leaks=0 XDG_SESSION_TYPE=wayland "
                                "WAYLAND_DISPLAY=desk WAYLAND_DEBUG=client QT_QPA_PLATFORM=wayland "
        + program + ' ';
    pid_t m_vosk = 0;

private:
    pid_t m_desktop = 0;
};

TEST_F(WaylandTest, OpensAFolderOnADesktopWithoutX11)
{
    makePhoto("apple.jpg");
    start("kiosk-shell.so", "Pictures");
    expectToSay("set_title(\"Pictures");
    expectToSay(".attach(wl_buffer");

    int status = -1;
    ::kill(m_vosk, SIGTERM);
    if (comesTrue([&] { return waitpid(m_vosk, &status, WNOHANG) == m_vosk; }))
        m_vosk = 0;
    EXPECT_EQ(status, 0);
}

// The desktop leaves the window's corner where a narrow picture has put it.
TEST_F(WaylandTest, KeepsTheViewerOnTheScreenWhenItsPicturesGrow)
{
    output("convert -size 400x600 xc:tomato Pictures/narrow.png");
    output("convert -size 2000x600 xc:tomato Pictures/wide.png");
    start("desktop-shell.so", "Pictures/narrow.png");
    expectToSay("set_title(\"narrow.png");
    expectToSay(".attach(wl_buffer");
    printed(command + "Pictures/wide.png");
    expectToSay("set_title(\"wide.png");

    std::vector<int> widths;
    EXPECT_TRUE(comesTrue([&] {
        widths.clear();
        std::istringstream lines(said());
        for (std::string line; std::getline(lines, line);) {
            int width = 0;
            const size_t geometry = line.find("set_window_geometry(");
            if (geometry != std::string::npos
                && sscanf(line.c_str() + geometry, "set_window_geometry(%*d, %*d, %d", &width) == 1)
                widths.push_back(width);
        }
        return !widths.empty() && widths.back() > widths.front();
    }));
    constexpr int frame = 8; // known only to an active window
    EXPECT_LE(widths.back(), (1000 + widths.front()) / 2 + frame);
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
