#pragma once

#include "PresetsController.h"

// Sets of keywords for the keyword menus. A set has "Enabled" and, under "Keywords", a list of keywords, each
// with its "Name".
class KeywordsPresetsController : public PresetsController {
public:
    KeywordsPresetsController()
        : PresetsController("Keywords Presets", "Name", "Keywords", "Enabled")
    {
    }
};
