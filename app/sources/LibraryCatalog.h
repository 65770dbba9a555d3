#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include <QString>

// What a reader finds in another program's library. Identifiers are the library's own, and need not lead
// anywhere.
struct LibraryCatalog {
    struct Album { // or a folder of albums
        std::string identifier;
        std::string parent;
        QString name;
    };

    std::map<std::string, std::filesystem::path> pictures;
    std::vector<Album> albums; // in display order
    std::multimap<std::string, std::string> members; // pictures by album
};

// A library, or one of its albums, with all below it.
struct LibraryAlbum {
    std::string identifier;
    QString name;
    std::vector<std::string> files;
    std::vector<LibraryAlbum> albums = {};
};

// The top has all pictures. An album that can't be reached from there comes to stand right below it.
LibraryAlbum albumTree(const LibraryCatalog &catalog);
