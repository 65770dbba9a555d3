#pragma once

class IVObjectsController;

// For commands that are about all images of a list: who copies all, and then empties the card, must not lose
// what was yet to be found. Waits until they are there; false when the user has enough of that. Commands
// whose keys are pressed meanwhile come afterwards.
bool awaitAllImages(const IVObjectsController &images);
