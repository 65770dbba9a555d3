#pragma once

#include "LibraryCatalog.h"

#include <optional>

// Another program's library, known by the file that lists its pictures.
class PhotoLibrary {
public:
    // None when its name is that of no such file. Asks no disk.
    static std::optional<PhotoLibrary> withDataFile(const std::filesystem::path &file);
    // What the user may mean by a choice: a library, its file, or a folder with catalogs in it.
    static std::vector<PhotoLibrary> at(const std::filesystem::path &chosen);

    const std::filesystem::path &dataFile() const { return m_dataFile; }
    std::filesystem::path path() const; // what people take for the library: its folder, or the catalog
    QString name() const;
    QString kindName() const;
    QString identifier() const;

    // Waits for the disk, and throws what can be told to the user.
    LibraryAlbum read() const;

    struct Kind;

private:
    PhotoLibrary(const Kind &kind, std::filesystem::path dataFile);

    const Kind *m_kind;
    std::filesystem::path m_dataFile;
};
