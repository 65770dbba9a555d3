#pragma once

#include "KnownFile.h"

#include <map>
#include <vector>

// For whoever is about to work with files: which ones they are now. Also finds the links among them and to
// their folders, so that others can tell what is needed there. Takes half a second at most: what a disk
// hasn't answered by then is left out.
std::map<std::filesystem::path, KnownFile> lookAtFiles(std::vector<std::filesystem::path> files);
