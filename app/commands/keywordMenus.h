#pragma once

#include "IVImage.h"

#include <functional>

class QMenu;

// "Add Keyword", with the keywords of the chosen set, and "Remove Keyword", with those that the images have.
void addKeywordMenus(QMenu &menu, const std::function<ImageList()> &images);

// Chooses the set, and opens the window that edits all sets.
void addKeywordSetMenu(QMenu &menu);
