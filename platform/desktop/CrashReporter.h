#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

// Tells whether the last run of the program crashed. While the object lives, a crash leaves a marker file and
// then takes its usual course, core dump included. Nothing is sent anywhere.
//
// Being killed or losing power is no crash. But what lies in a folder may have used up the memory, or frozen
// the program, so that is told when a folder was just being opened.
class CrashReporter {
public:
    // Takes the marker of the last run away.
    explicit CrashReporter(const std::filesystem::path &marker);
    ~CrashReporter();
    CrashReporter(const CrashReporter &) = delete;
    CrashReporter &operator=(const CrashReporter &) = delete;

    bool didLastRunCrash() const { return m_didLastRunCrash; }
    bool wasKilledWhileOpening() const { return m_wasKilledWhileOpening; }
    // What the thread that crashed was decoding; empty when it did something else.
    const std::filesystem::path &fatalFile() const { return m_fatalFile; }

    // Whoever hands a file to a decoder keeps one of these meanwhile. A file that has crashed the program is
    // remembered until it changes.
    class Decoding {
    public:
        explicit Decoding(const std::filesystem::path &file);
        ~Decoding();
        Decoding(const Decoding &) = delete;
        Decoding &operator=(const Decoding &) = delete;

        bool hasCrashedBefore() const; // then it must be left alone

    private:
        const std::string m_record;
        const std::string *const m_outer;
    };

    // Whoever opens a folder keeps one of these until all is shown. Main thread only.
    class Opening {
    public:
        Opening();
        ~Opening();
        Opening(const Opening &) = delete;
        Opening &operator=(const Opening &) = delete;
    };

    // A thread that has used up its stack needs another to leave the marker. It keeps one of these.
    class SpareStack {
    public:
        SpareStack();
        ~SpareStack();

    private:
        std::unique_ptr<char[]> m_bytes; // none when the thread had one already
    };

private:
    void rememberFatalFiles();

    const std::filesystem::path m_marker;
    std::filesystem::path m_fatalFile;
    std::vector<std::string> m_fatalRecords; // of all runs, the newest last
    const SpareStack m_stack;
    bool m_didLastRunCrash = false;
    bool m_wasKilledWhileOpening = false;
};
