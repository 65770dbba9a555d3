#pragma once

#include "IVImage.h"

#include <functional>

class CommandTarget;

// What windows offer to do with images: "rotateLeft", "rotateRight", "flipVertical", "flipHorizontal",
// "discardEditingChanges" and "discardIPTCMetadata".
void addImageCommands(CommandTarget &target, const std::function<ImageList()> &images);

// How they mark them: "setRating0" to "setRating5", "increaseRating", "decreaseRating", "switchFlag", and
// "switchLabel0" (takes all labels away) to "switchLabel7".
void addMarkCommands(CommandTarget &target, const std::function<ImageList()> &images);
