#pragma once

#include <filesystem>
#include <functional>

#include <QByteArray>

#include "FileDescriptor.h"

// A note of work that must be ended or taken back even when the program is killed or the disk goes. It is
// locked while somebody is at that work, and vanishes with this object. Where no note can be written, the
// work is done all the same.
class WorkNote {
public:
    WorkNote() = default; // none
    explicit WorkNote(const std::filesystem::path &file);
    static WorkNote inFolder(const std::filesystem::path &folder); // under a name of its own
    ~WorkNote();
    WorkNote(WorkNote &&other) noexcept = default;
    WorkNote &operator=(WorkNote &&other) noexcept;

    bool isOpen() const { return m_lock.isOpen(); }
    std::filesystem::path name() const { return m_file.filename(); }
    void write(const QByteArray &text) const; // over the beginning of what is there
    void append(const QByteArray &text) const;
    // The same for what a loss of power must not undo. False when the disk hasn't taken all of it.
    bool writeSafely(const QByteArray &text) const;
    // For whoever takes it up next: the work can't be ended now.
    void leave();

    // Offers each note that was left in a folder. Who takes it up answers false when the work's files aren't
    // there: their disk may come back, and until then another one may have its place. May wait for a disk.
    using TakeUp = std::function<bool(WorkNote &note, const QByteArray &text)>;
    static void takeUpAll(const std::filesystem::path &folder, const TakeUp &takeUp);

private:
    std::filesystem::path m_file;
    FileDescriptor m_lock;
};
