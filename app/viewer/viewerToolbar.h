#pragma once

#include "ToolbarController.h"

class CommandTarget;
class ZoomController;

// What the toolbar of a viewer's window offers.
ToolbarDefinition viewerToolbar(QWidget &window);
// Those of its zoom buttons, which are grey where they would change nothing.
void addToolbarCommands(CommandTarget &window, ZoomController &zoom);
