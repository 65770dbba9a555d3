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

    // That the window had so far.
    std::vector<QSize> sizes() const
    {
        std::vector<QSize> sizes;
        std::istringstream lines(said());
        for (std::string line; std::getline(lines, line);) {
            int width = 0;
            int height = 0;
            const size_t geometry = line.find("set_window_geometry(");
            if (geometry != std::string::npos
                && sscanf(line.c_str() + geometry, "set_window_geometry(%*d, %*d, %d, %d", &width, &height)
                    == 2)
                sizes.emplace_back(width, height);
        }
        return sizes;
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

    std::vector<QSize> all;
    EXPECT_TRUE(comesTrue([&] {
        all = sizes();
        return !all.empty() && all.back().width() > all.front().width();
    }));
    constexpr int frame = 8; // known only to an active window
    EXPECT_LE(all.back().width(), (1000 + all.front().width()) / 2 + frame);
}

// KDE doesn't tell of the frames that it draws, nor of its panels. One of them may be there for menus alone.
TEST_F(WaylandTest, LeavesRoomForTwoPanelsAndAFrame)
{
    output("convert -size 600x2000 xc:tomato Pictures/tall.png");
    setenv("QT_WAYLAND_DISABLE_WINDOWDECORATION", "1", 1);
    start("desktop-shell.so", "Pictures/tall.png");
    unsetenv("QT_WAYLAND_DISABLE_WINDOWDECORATION");
    expectToSay("set_title(\"tall.png");
    expectToSay(".attach(wl_buffer");
    ASSERT_FALSE(sizes().empty());
    EXPECT_LE(sizes().back().height(), 800 - 44 - 27 - 28);
}

#ifndef __SANITIZE_ADDRESS__ // its memory moves whenever it grows
// Other threads may be reading the list at that moment. A desktop's look fills it up, as GNOME's does.
TEST_F(WaylandTest, HasRoomInItsEnvironmentForTheLeaveToComeToTheFront)
{
    writeFile(home / "teller.c", R"(
        #define _GNU_SOURCE
        #include <dlfcn.h>
        #include <stdio.h>
        #include <stdlib.h>
        #include <unistd.h>

        int setenv(const char *name, const char *value, int replaces)
        {
            int (*original)(const char *, const char *, int) = dlsym(RTLD_NEXT, "setenv");
            char **before = environ;
            int result = original(name, value, replaces);
            fprintf(stderr, "%s %s\n", value, environ == before ? "stays" : "moves");
            return result;
        }

        void *wl_display_connect(const char *name)
        {
            void *library = dlopen("libwayland-client.so.0", RTLD_LAZY);
            void *(*original)(const char *) = dlsym(library, "wl_display_connect");
            char **before = environ;
            for (char added[] = "A"; environ == before; ++*added)
                setenv(added, "", 1);
            setenv("LAST_THAT_FITS", "", 1);
            return original(name);
        })");
    output("cc -shared -fPIC -o teller.so teller.c");
    makePhoto("apple.jpg");
    setenv("LD_PRELOAD", (home / "teller.so").c_str(), 1);
    start("kiosk-shell.so", "Pictures");
    unsetenv("LD_PRELOAD");
    expectToSay(".attach(wl_buffer");
    printed("XDG_ACTIVATION_TOKEN=leave " + command + "Pictures/apple.jpg");
    expectToSay("leave stays\n");
}
#endif

// It is read once a window has the keyboard, and its path may begin there.
TEST_F(WaylandTest, StaysInTheFolderInWhichAPathWasCopied)
{
    setenv("HOME", photos.c_str(), 1);
    start("kiosk-shell.so", "--open-clipboard");
    expectToSay(".attach(wl_buffer");
    EXPECT_EQ(std::filesystem::read_symlink("/proc/" + std::to_string(m_vosk) + "/cwd"), home.path());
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
