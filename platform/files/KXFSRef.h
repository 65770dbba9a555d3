#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include <QObject>
#include <QString>

#include "FileState.h"

// A file or folder, wherever it moves while the program runs. All references to one share what is known of
// it: when it was renamed or replaced, all of them know. Two names of one file (hard links) are two
// references. Safe to use from any thread.
class KXFSRef {
    struct File;

public:
    KXFSRef() = default; // refers to nothing
    // Nothing when there is no such file. A symbolic link stands for itself. Another file where one was known
    // takes its reference over.
    static KXFSRef fsRefForPath(const std::filesystem::path &path);
    // The same for whoever has just looked at the file. The path is absolute and as plain as possible.
    static KXFSRef fsRefForFile(const std::string &path, const FileIdentity &identity);
    // Asks no disk: nothing unless somebody refers to the file already.
    static KXFSRef known(const std::filesystem::path &path);

    explicit operator bool() const { return m_file != nullptr; }
    std::filesystem::path path() const; // where it was seen last
    QString name() const; // for showing
    FileIdentity identity() const;
    bool isValid() const; // it is still there
    bool isDirectory() const; // a folder, or a link to one

    // To be told by whoever has found that this is a symbolic link, and where it leads to.
    void setTarget(const std::filesystem::path &target) const;
    // The same file under other names that somebody refers to. Links count once their target was told.
    std::vector<KXFSRef> otherNames() const;

    auto operator<=>(const KXFSRef &) const = default;
    size_t hash() const { return std::hash<std::shared_ptr<File>>()(m_file); }

    // To be told by whoever renames or moves a file or folder, or learns that somebody did.
    static void moved(const std::filesystem::path &from, const std::filesystem::path &to);
    // To be told by whoever puts a new version in the place of a file: references to the old one then mean
    // the new.
    static void replaced(const std::filesystem::path &path);
    // To be told by whoever deletes a file or folder for good, or learns that somebody did: what comes to
    // stand there later is something else.
    static void removed(const std::filesystem::path &path);
    // Frees what is left of files that nobody refers to any more: of a large folder, it is much.
    static void freeUnused();
    // What is found on a volume that was mounted there may be anything next time, whatever its number.
    static void unmounted(const std::filesystem::path &volume);

private:
    struct Registry;
    explicit KXFSRef(std::shared_ptr<File> file)
        : m_file(std::move(file))
    {
    }

    std::shared_ptr<File> m_file;
};

inline size_t qHash(const KXFSRef &ref, size_t seed = 0)
{
    return qHash(quint64(ref.hash()), seed);
}

template <> struct std::hash<KXFSRef> {
    // "noexcept" spares tables a copy of each hash.
    size_t operator()(const KXFSRef &ref) const noexcept { return ref.hash(); }
};

// What becomes of the files that somebody refers to. Sent on the main thread.
class FileReferenceNews : public QObject {
    Q_OBJECT
public:
    static FileReferenceNews &shared();

Q_SIGNALS:
    // A file, or a folder with all that it holds. References know their new paths already.
    void moved(const std::filesystem::path &from, const std::filesystem::path &to);
    // Or the file system numbered the file anew, as those of memory cards do at times.
    void replaced(const KXFSRef &ref);
};
