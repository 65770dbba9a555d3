#pragma once

#include "BrowserPrefs.h"

#include <QLocale>

// Hours and minutes as people write them here, unless the user wants 24 hours.
inline QString timeFormat()
{
    const QString format = QLocale().timeFormat(QLocale::ShortFormat);
    const bool hasHalves = format.contains("ap", Qt::CaseInsensitive);
    return hasHalves && BrowserPrefs::sharedPrefs().enable24Hours() ? "HH:mm" : format;
}
