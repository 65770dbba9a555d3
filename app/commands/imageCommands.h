#pragma once

#include "IVImage.h"

#include <functional>

class CommandTarget;

// What windows offer to do with images: "rotateLeft", "rotateRight", "flipVertical", "flipHorizontal" and
// "discardEditingChanges". The images are asked for when a command runs.
void addImageCommands(
    CommandTarget &target, const std::function<ImageList()> &images, const std::function<bool()> &hasFiles);

// How they mark them: "setRating0" to "setRating5", "increaseRating", "decreaseRating", "switchFlag",
// "switchLabel0" (takes all labels away) to "switchLabel7", and "discardIPTCMetadata".
void addMarkCommands(CommandTarget &target, const std::function<ImageList()> &images);
