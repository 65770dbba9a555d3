#pragma once

#include <filesystem>
#include <optional>

#include <QByteArrayList>

#include "FileState.h"
#include "UnfinishedItem.h"

// A new version of a file. It is written beside the file under a hidden name and takes the file's place in
// one step, so that at any time there is the old or the new version, never half of one. What has not taken
// its place is removed, after a kill at the next start. All operations throw
// std::filesystem::filesystem_error.
class FileReplacement {
public:
    // A symbolic link is replaced itself: others may have put it there.
    explicit FileReplacement(const std::filesystem::path &file);

    // The open file to write, unless write() does. Its name may be taken by others at any time. Closed once
    // it takes the place.
    int file() const { return m_descriptor; }
    void write(const QByteArray &bytes);
    void setTime(const timespec &written); // once all is written, or it is the present one

    // Takes the place of the file, together with its access rights and attributes; attributes that the new
    // version has already stay, and those that are named don't pass to it.
    void replace(const QByteArrayList &dropped = {});
    // The same for the version that the new one was made from. False when somebody has written another since:
    // that one stays.
    bool replaceVersion(const FileState &old, const QByteArrayList &dropped = {});
    // The same where nothing stood. False when something does by now.
    bool takeFreePlace();
    // Afterwards: false when some who could read the old version may be locked out.
    bool hasAllRights() const { return m_hasAllRights; }

private:
    void inherit(const QByteArrayList &dropped);
    void flush();
    void takePlace();
    bool rename(unsigned flags);

    std::filesystem::path m_file;
    UnfinishedItem m_version;
    FileDescriptor m_descriptor;
    std::optional<timespec> m_time;
    bool m_hasAllRights = true;
};
