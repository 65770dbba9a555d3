#pragma once

#include "ToolbarController.h"

// What the toolbar of a browser can show, and what it shows at first.
ToolbarDefinition browserToolbar(QWidget *searchField);
