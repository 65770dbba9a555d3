#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include <sys/types.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QProcess>
#include <QString>
#include <QTimer>

// A folder like those that people make, open to others. It lives as long as the object.
class TempFolder {
public:
    explicit TempFolder(const std::filesystem::path &where = std::filesystem::temp_directory_path());
    ~TempFolder();
    TempFolder(const TempFolder &) = delete;
    TempFolder &operator=(const TempFolder &) = delete;

    const std::filesystem::path &path() const { return m_path; }
    std::filesystem::path operator/(const std::filesystem::path &name) const { return m_path / name; }

private:
    std::filesystem::path m_path;
};

// A test with a folder of its own, which is there before all else that the test makes, and goes last.
class TestWithFolder : public testing::Test {
protected:
    // Each holds its own name.
    void makeFiles(const std::vector<std::string> &names) const;
    // What a command of bash prints that runs in the folder.
    std::string run(const std::string &command) const;

    TempFolder folder;
};

// Root passes every check of permissions. In a test that root has started, the whole process is this user as
// long as the object lives; for anybody else nothing changes. Make it before the files that are to be theirs.
class AsUser {
public:
    static constexpr uid_t root = 0;
    static constexpr uid_t ordinary = 65534;

    explicit AsUser(uid_t user);
    ~AsUser();
    AsUser(const AsUser &) = delete;
    AsUser &operator=(const AsUser &) = delete;

private:
    const uid_t m_before;
};

// Whoever opens the file has to wait until this object ends, as for a slow card. Any user may do that with
// his own files, for the better part of a minute.
class HeldFile {
public:
    explicit HeldFile(const std::filesystem::path &file);
    ~HeldFile();
    HeldFile(const HeldFile &) = delete;
    HeldFile &operator=(const HeldFile &) = delete;

    bool isWaitedFor() const;

private:
    const int m_file;
};

// Mounts the image of a FAT disk, and returns the process of its driver: 0 where the user may not mount any.
pid_t mountDisk(const std::string &image, const std::string &folder, const std::string &options = "rw+");

// A mounted memory card, whose file system keeps no attributes of files. Tests skip where a machine can't
// mount one.
class MemoryCard {
public:
    explicit MemoryCard(const std::string &type = "fusefat"); // the system knows it as "fuse." and that
    ~MemoryCard();
    MemoryCard(const MemoryCard &) = delete;
    MemoryCard &operator=(const MemoryCard &) = delete;

    bool isMounted() const { return m_driver != 0; }
    // Whoever asks a silent card waits until it answers again.
    void setSilent(bool isSilent) const;
    // It stays mounted, and nothing can be read.
    void killDriver() const;
    std::filesystem::path operator/(const std::filesystem::path &name) const
    {
        return m_folder / "card" / name;
    }

private:
    TempFolder m_folder;
    pid_t m_driver = 0;
};

// A mounted btrfs. Tests skip where a machine can't mount one.
class BtrfsDisk {
public:
    BtrfsDisk();
    ~BtrfsDisk();
    BtrfsDisk(const BtrfsDisk &) = delete;
    BtrfsDisk &operator=(const BtrfsDisk &) = delete;

    bool isMounted() const { return m_isMounted; }
    std::filesystem::path path() const { return m_folder / "disk"; }
    std::filesystem::path operator/(const std::filesystem::path &name) const { return path() / name; }

private:
    TempFolder m_folder;
    bool m_isMounted = false;
};

// A D-Bus of the test's own, on which it can play services of the desktop.
class SessionBus {
public:
    SessionBus();
    ~SessionBus();

    const QString &address() const { return m_address; }

private:
    QProcess m_daemon;
    QString m_address;
};

// Answers the next alert by a click on this button, and on its check box if wanted.
class NextAlert {
public:
    explicit NextAlert(const QString &button, bool checks = false);

    bool wasShown() const { return !m_text.isEmpty(); }
    const QString &text() const { return m_text; } // message and information, a line each

private:
    void answer(const QString &button, bool checks);

    QString m_text;
    QTimer m_timer;
};

// Runs the event loop until the condition holds. False when it doesn't within a minute.
bool waitFor(const std::function<bool()> &condition);

// As the desktop's user has it; 1 is usual.
void setTextScale(double scale);

// Another run of this test program works in the folder, and is killed when it sets out to rename this file of
// all that it renames, counted from 0. False when it renames fewer. It has the same home and nothing else of
// this one: what the work needs of the program it makes itself.
using WorkInFolder = void (*)(const std::filesystem::path &folder);
bool isKilledAtRename(int number, const std::filesystem::path &folder, WorkInFolder work);

void writeFile(const std::filesystem::path &path, const std::string &bytes);
std::string readFile(const std::filesystem::path &path);

// What a command prints. A command that fails ends the test program's current test with its output.
std::string output(const std::string &command);
// A path or text as one word of a shell command.
std::string quoted(const std::string &word);
