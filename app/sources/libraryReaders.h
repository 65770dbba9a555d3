#pragma once

#include "LibraryCatalog.h"

// One reader a kind of library, each given the file that lists its pictures. They wait for the disk, change
// nothing there, and throw what can be told to the user.
namespace libraryReaders {

LibraryCatalog lightroom(const std::filesystem::path &catalog);
LibraryCatalog albumData(const std::filesystem::path &propertyList); // iPhoto and Aperture
LibraryCatalog photos(const std::filesystem::path &database);

} // namespace libraryReaders
