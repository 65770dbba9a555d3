#pragma once

#include "BrowserPrefs.h"

#include <QLocale>

// Hours and minutes as people write them here, unless the user wants the other clock.
inline QString timeFormat()
{
    const bool has24Hours = BrowserPrefs::sharedPrefs().enable24Hours();
    if (has24Hours != BrowserPrefs::isClockHalved())
        return QLocale().timeFormat(QLocale::ShortFormat);
    return has24Hours ? "HH:mm" : "h:mm AP";
}
