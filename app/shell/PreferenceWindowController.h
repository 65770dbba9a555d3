#pragma once

#include "KXPreferenceWindowController.h"

class Updater;

// The program's preferences.
class PreferenceWindowController : public KXPreferenceWindowController {
    Q_OBJECT

public:
    explicit PreferenceWindowController(Updater &updater);
};
