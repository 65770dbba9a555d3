#pragma once

#include <filesystem>
#include <memory>

// Tells whether the last run of the program crashed. While the object lives, a crash leaves a marker file and
// then takes its usual course, core dump included. Nothing is sent anywhere.
//
// Being killed or losing power is no crash: nothing is wrong with the program or with what it showed.
class CrashReporter {
public:
    // Takes the marker of the last run away.
    explicit CrashReporter(const std::filesystem::path &marker);
    ~CrashReporter();
    CrashReporter(const CrashReporter &) = delete;
    CrashReporter &operator=(const CrashReporter &) = delete;

    bool didLastRunCrash() const { return m_didLastRunCrash; }

    // A thread that has used up its stack needs another to leave the marker. It keeps one of these.
    class SpareStack {
    public:
        SpareStack();
        ~SpareStack();

    private:
        std::unique_ptr<char[]> m_bytes; // none when the thread had one already
    };

private:
    const std::filesystem::path m_marker;
    const SpareStack m_stack;
    bool m_didLastRunCrash = false;
};
