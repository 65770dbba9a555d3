#pragma once

#include "IVImage.h"

#include <functional>

class QMenu;

// A row of colours, which shows the labels that all images have, and changes those of all.
void addLabelMenu(QMenu &menu, const std::function<ImageList()> &images);
