#pragma once

#include "FileTransfer.h"

#include <functional>

// For steps that are undone. The last comes back first, and the user is told what can't. Who stops it before
// the end leaves some in the trash.
using TrashedItems = std::vector<FileTransfer::Trashed>;
void restoreFromTrash(TrashedItems items, const std::function<void(const TrashedItems &left)> &stopped);
