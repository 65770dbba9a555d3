#pragma once

#include <chrono>

#include "SharedPrefs.h"
#include "numberSettings.h"

struct SoftwareUpdatePrefs : SharedPrefs<SoftwareUpdatePrefs> {
    Setting<bool> automaticallyChecks{"AutomaticallyCheckForUpdates", true};
    Setting<bool> checkForPrereleases{"UpdateCheckForPrereleases"};
    // From 1, the most often, to 3.
    ChoiceSetting<int> selectedUpdateFrequencyTag{"UpdateCheckFrequency", 2, 1, 3};

    std::chrono::hours currentUpdateInterval() const
    {
        constexpr int hours[] = {1, 7, 31};
        return std::chrono::hours(hours[selectedUpdateFrequencyTag() - 1]);
    }
};
