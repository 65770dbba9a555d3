#pragma once

#include "support.h"

#include <sys/types.h>

// The real program, driven by keys on a screen of its own, for a user with an empty home folder.
class ProgramTest : public testing::Test {
protected:
    ProgramTest();
    ~ProgramTest() override;

    // A photo of its own size, colour and name.
    void makePhoto(const std::string &name, const std::string &color = "tomato") const;

    // Starts the program and waits for a window with a title. Without it, the test ends.
    void start(const std::string &arguments, const std::string &title);
    // Waits until the window that gets the keys has this title. Questions have none.
    void expectWindow(const std::string &title) const;
    void press(const std::string &keys) const; // as xdotool names them
    void type(const std::string &text) const;
    // The program's exit status, once it has ended.
    int wait();
    int quit();
    void kill(int signal) const { ::kill(m_program, signal); }

    // Waits longer than other tests: the program starts slowly while sanitizers look on.
    static bool comesTrue(const std::function<bool()> &condition);

    const TempFolder home;
    const std::filesystem::path photos = home / "Pictures";

private:
    bool hasEnded() const;
    pid_t run(const std::string &command) const;

    pid_t m_screen = 0;
    pid_t m_windowManager = 0;
    pid_t m_program = 0;
};
