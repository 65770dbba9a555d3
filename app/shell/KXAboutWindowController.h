#pragma once

#include "KXWindow.h"

// The program's name and version above its credits.
class KXAboutWindowController : public KXWindow {
public:
    KXAboutWindowController();
};
