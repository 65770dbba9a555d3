#pragma once

#include "Setting.h"
#include "SharedPrefs.h"

struct MapsPrefs : SharedPrefs<MapsPrefs> {
    // Instead of degrees, minutes and seconds.
    Setting<bool> displayGPSInDecimalDegrees{"GPSCoordinatesDecimal"};
    // Pins close to each other become one.
    Setting<bool> useCluster{"MapsUseCluster"};
};
