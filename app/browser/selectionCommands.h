#pragma once

#include <functional>

class CommandTarget;
class IVObjectsController;

// "deselectAll", "reduceSelection", and those after which the selected image is revealed:
// "selectToBeginning", "selectToEnd", "selectFlagged" and "invertSelection".
void addSelectionCommands(
    CommandTarget &target, IVObjectsController &images, const std::function<void()> &reveal);
