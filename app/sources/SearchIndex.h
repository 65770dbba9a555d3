#pragma once

#include "CacheDatabase.h"

#include <map>
#include <vector>

// A picture or movie as a search saw it last.
struct IndexedFile {
    std::string name;
    quint64 stamp = 0; // another when the file or its "._name" has changed in any way
    quint64 sidecarStamp = 0;
    QByteArray facts; // for a SearchQuery

    bool operator==(const IndexedFile &) const = default;
};
using IndexedFiles = std::vector<IndexedFile>; // of one folder, by name

// What searches have seen, one row a folder. All of it can be made again, so a failure only costs time, and a
// damaged file is begun anew. One connection, for one thread at a time.
class SearchIndex {
public:
    explicit SearchIndex(std::filesystem::path file);

    // Of a folder and all below it.
    std::map<std::string, IndexedFiles> foldersIn(const std::string &root);
    // Without files, the folder is forgotten.
    void put(const std::string &folder, const IndexedFiles &files);
    void save();

private:
    struct Tables : CacheDatabase {
        explicit Tables(const std::filesystem::path &file);
    };

    CacheTables<Tables> m_tables;
    std::map<std::string, QByteArray> m_unsaved;
};
