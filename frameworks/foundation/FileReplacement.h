#pragma once

#include <filesystem>

#include <QByteArrayList>

#include "UnfinishedItem.h"

// A new version of a file. It is written beside the file under a hidden name and takes the file's place in
// one step, so that at any time there is the old or the new version, never half of one. What has not taken
// its place is removed, after a kill at the next start. All operations throw
// std::filesystem::filesystem_error.
class FileReplacement {
public:
    // Through a symbolic link, the file that it leads to is replaced.
    explicit FileReplacement(const std::filesystem::path &file);

    // Where to write, unless write() does.
    const std::filesystem::path &path() const { return m_version.path(); }
    void write(const QByteArray &bytes);

    // Takes the place of the file, together with its permissions and attributes; attributes that the new
    // version has already stay, and those that are named don't pass to it.
    void replace(const QByteArrayList &dropped = {});

private:
    void inherit(const QByteArrayList &dropped);
    void flush();

    std::filesystem::path m_file;
    const UnfinishedItem m_version;
    FileDescriptor m_descriptor;
};
