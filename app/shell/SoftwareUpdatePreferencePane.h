#pragma once

#include "KXPreferencePane.h"

class QDateTime;
class Updater;

// Whether and how often the program asks for newer versions.
class SoftwareUpdatePreferencePane : public KXPreferencePane {
public:
    explicit SoftwareUpdatePreferencePane(Updater &updater);

private:
    // "Today at 14:05"
    static QString naturalDateFormat(const QDateTime &date);
};
