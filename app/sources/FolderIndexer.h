#pragma once

#include "FileCrew.h"
#include "SearchIndex.h"

#include <set>
#include <stop_token>

// Brings what is known of one folder's pictures and movies up to date. It opens only those that have changed,
// and follows no link.
class FolderIndexer {
public:
    struct Result {
        IndexedFiles files; // none when the folder is gone, or closed to the user
        std::set<std::string> subfolders; // names
        bool hasMore = false; // it was to take too long, so some files are still as they were known
    };

    // None when the disk fails, or after a stop.
    static std::optional<Result> read(
        const std::string &folder, const IndexedFiles &known, FileCrew &crew, const std::stop_token &stop);

private:
    struct Listing;

    static bool list(Listing &listing);
    static IndexedFiles readFacts(
        const std::string &folder, const IndexedFiles &files, FileCrew &crew, const std::stop_token &stop);
};
