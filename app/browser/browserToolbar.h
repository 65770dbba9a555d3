#pragma once

#include "ToolbarController.h"

// What the toolbar of a browser can show, and what it shows at first.
ToolbarDefinition browserToolbar(const std::function<QWidget *()> &makeSearchField);
