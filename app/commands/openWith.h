#pragma once

#include "IVImage.h"

class QMenu;

// Entries that hand files to other programs: show them in the file manager, open them in their own programs,
// in the one used last, or in one of a list. The files are asked for when an entry is chosen.
void addOpenWithEntries(QMenu &menu, const std::function<ImageList()> &images);
