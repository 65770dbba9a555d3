#pragma once

#include "KXPreferenceWindowController.h"

// The program's preferences.
class PreferenceWindowController : public KXPreferenceWindowController {
    Q_OBJECT

public:
    PreferenceWindowController();
};
