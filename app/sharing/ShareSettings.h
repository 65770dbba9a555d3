#pragma once

#include "SaveSettings.h"

// How the copies are made that go to other people.
struct ShareSettings {
    int maxSize = 1024; // pixels, of the longer side; 0 sets no limit
    double quality = 0.8;
    bool exportExif = true;

    SaveSettings toSave() const
    {
        return {.encoder = {.quality = quality}, .box = {maxSize, maxSize}, .includeMetadata = exportExif};
    }
};
