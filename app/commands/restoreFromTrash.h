#pragma once

#include "FileTransfer.h"

// For steps that are undone. The last comes back first, and the user is told what can't.
void restoreFromTrash(const std::vector<FileTransfer::Trashed> &items);
