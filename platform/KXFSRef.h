#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>

#include <QObject>
#include <QString>

// Which file a name stands for. ext4 hands a freed inode to the next file at once, so the birth time counts
// too.
struct FileIdentity {
    uint64_t device = 0;
    uint64_t inode = 0;
    int64_t birthTime = 0; // nanoseconds since 1970
    auto operator<=>(const FileIdentity &) const = default;
};

// A file or folder, wherever it moves while the program runs. All references to one file share what is known
// of it: when it was renamed or replaced, all of them know. Safe to use from any thread.
class KXFSRef {
public:
    KXFSRef() = default; // refers to nothing
    // Nothing when there is no such file. A symbolic link stands for itself.
    static KXFSRef fsRefForPath(const std::filesystem::path &path);

    explicit operator bool() const { return m_file != nullptr; }
    std::filesystem::path path() const; // where it was seen last
    QString name() const; // for showing
    FileIdentity identity() const;
    bool isValid() const; // it is still there
    bool isDirectory() const; // a folder, or a link to one

    bool operator==(const KXFSRef &) const = default;
    size_t hash() const { return std::hash<std::shared_ptr<const void>>()(m_file); }

    // To be told by whoever renames or moves a file or folder, or learns that somebody did.
    static void moved(const std::filesystem::path &from, const std::filesystem::path &to);
    // To be told by whoever puts a new file in the place of an old one: references to the old one then mean
    // the new.
    static void replaced(const std::filesystem::path &path);

private:
    struct File;
    explicit KXFSRef(std::shared_ptr<File> file)
        : m_file(std::move(file))
    {
    }
    std::shared_ptr<File> m_file;
};

inline size_t qHash(const KXFSRef &ref, size_t seed = 0)
{
    return ref.hash() ^ seed;
}

// Sent on the main thread.
class FileReferenceNews : public QObject {
    Q_OBJECT
public:
    static FileReferenceNews &shared();

Q_SIGNALS:
    void moved(const KXFSRef &ref, const std::filesystem::path &from);
    void replaced(const KXFSRef &ref);
};
