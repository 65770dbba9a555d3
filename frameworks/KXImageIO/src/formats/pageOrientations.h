#pragma once

#include "Metadata.h"

#include <vector>

namespace KXImageIO {

// How the pages of a document lie, 1 to 8, as the file says of each. A header tells it as well, so that
// nobody has to decode them. Empty for other pictures, whose frames all lie like the first.
std::vector<int> pageOrientations(const Metadata &metadata);
void addPageOrientations(Metadata &metadata, const std::vector<int> &orientations);

} // namespace KXImageIO
