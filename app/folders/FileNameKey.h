#pragma once

#include <compare>
#include <filesystem>

#include <QCollatorSortKey>

// Where a file stands among others by its name: digits count by their value, letter case and width don't, and
// no two paths ever stand at the same place. Costly to make, cheap to compare.
class FileNameKey {
public:
    explicit FileNameKey(const std::filesystem::path &path);

    std::strong_ordering operator<=>(const FileNameKey &other) const;
    bool operator==(const FileNameKey &other) const { return m_path == other.m_path; }

private:
    QCollatorSortKey m_name;
    std::string m_path;
};
