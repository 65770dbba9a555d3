#pragma once

#include "Metadata.h"

namespace KXImageIO {

// The bytes that the entries of all standard directories hold together. Entries may share bytes: a file made
// for it claims many times its size, and whoever copies every value runs out of memory.
uint64_t claimedBytes(Metadata::Bytes tiff);

} // namespace KXImageIO
