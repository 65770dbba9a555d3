#pragma once

#include "theme.h"

// The program's look, light or dark as the user prefers it.
class PreferredTheme : public Theme {
public:
    PreferredTheme();
};
