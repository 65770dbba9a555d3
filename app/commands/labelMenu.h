#pragma once

#include "IVImage.h"

#include <functional>

class QMenu;

// A row of colours, which shows the labels of the last image and changes those of all.
void addLabelMenu(QMenu &menu, const std::function<ImageList()> &images);
