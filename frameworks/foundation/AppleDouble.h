#pragma once

#include <filesystem>
#include <map>
#include <optional>

#include <QByteArray>

#include "FileState.h"

// The file "._name" that several systems put beside a file whose file system can't keep its attributes. It
// holds the attributes and, as entries of their own, things that only other systems know: those are kept as
// they are.
class AppleDouble {
public:
    static std::filesystem::path pathFor(const std::filesystem::path &file);
    // The other way round; empty for any other name.
    static std::filesystem::path fileOf(const std::filesystem::path &path);
    // Removes the one that was left where the file is no more, but nothing else that has its name.
    static void removeOrphan(const std::filesystem::path &file);

    AppleDouble() = default;
    // Reads the one beside a file; empty when there is none, or what is there makes no sense or is no regular
    // file. Throws std::filesystem::filesystem_error.
    explicit AppleDouble(const std::filesystem::path &file);

    std::map<QByteArray, QByteArray> attributes; // FinderInfo is one of them

    void change(const std::map<QByteArray, QByteArray> &values); // an empty one removes its attribute
    // Two files can't be replaced in one step. So these values are only noted, and hold for whoever reads
    // while that version stands in the file's place.
    void noteForVersion(const std::filesystem::path &version, const std::map<QByteArray, QByteArray> &values);

    // Writes it beside a file, or removes it when nothing is left. Throws std::filesystem::filesystem_error,
    // also where something was found that made no sense: it may to others.
    void save(const std::filesystem::path &file) const;
    // The same for the one that was read there, with changes. False when somebody has written another since,
    // perhaps on another computer: that one stays.
    bool update(const std::filesystem::path &file) const;

private:
    void read(const QByteArray &bytes);
    void readAttributes(const QByteArray &bytes, quint64 at);
    void takeNoted(const std::filesystem::path &file);
    bool isEmpty() const;
    QByteArray bytes() const;

    std::filesystem::path m_senseless; // where that was found
    std::map<quint32, QByteArray> m_entries;
    std::optional<FileState> m_version; // that was read
};
