#pragma once

#include "SharedObject.h"

// Settings of one area of the program, as an object with one member a setting.
template <typename Prefs> struct SharedPrefs : SharedObject<Prefs> {
    static Prefs &sharedPrefs() { return SharedObject<Prefs>::shared(); }
};
