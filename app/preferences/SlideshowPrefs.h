#pragma once

#include "SharedPrefs.h"
#include "numberSettings.h"

struct SlideshowPrefs : SharedPrefs<SlideshowPrefs> {
    // Seconds that each image stays.
    Setting<int> delay{"SlideshowDelay", 5};
    Setting<bool> loop{"SlideshowLoop"};
    Setting<bool> shufflePlay{"SlideshowShufflePlay"};
    Setting<bool> fitToScreen{"SlideshowFitToScreen", true};
    Setting<int> transition{"SlideshowTransition"};
    // Seconds.
    ClampedSetting<double> transitionDuration{"SlideshowTDuration", 2, 1, 30};

    Setting<bool> showTitle{"SlideshowEnableTitle"};
    Setting<int> infoPosition{"SlideshowInfoPos", 2};
    // The title is the file's name, or else the image's caption.
    Setting<bool> infoType{"SlideshowInfoType"};
    // The title tells size and position as well.
    Setting<bool> extendedInfo{"SlideshowExtendedInfo"};

    Setting<bool> playMusic{"SlideshowPlayMusic"};
    Setting<QString> playlistName{"SlideshowPlaylist"};
};
