#pragma once

#include "Setting.h"
#include "SharedPrefs.h"

struct MapsPrefs : SharedPrefs<MapsPrefs> {
    // Instead of degrees, minutes and seconds.
    Setting<bool> displayGPSInDecimalDegrees{"GPSCoordinatesDecimal"};
    // Pins close to each other become one.
    Setting<bool> useCluster{"MapsUseCluster"};

    // Addresses with "{z}", "{x}" and "{y}" in them.
    Setting<QString> mapTiles{"MapsTileAddress", "https://tile.openstreetmap.org/{z}/{x}/{y}.png"};
    Setting<QString> satelliteTiles{"MapsSatelliteTileAddress",
        "https://tiles.maps.eox.at/wmts/1.0.0/s2cloudless-2017_3857/default/g/{z}/{y}/{x}.jpg"};
    // By server, whether it may be asked for tiles. Those that the user has said nothing about are missing.
    Setting<QVariantMap> tileServerConsent{"MapsTileServerConsent"};
};
