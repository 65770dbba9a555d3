#pragma once

#include "PathSetting.h"
#include "SharedPrefs.h"
#include "numberSettings.h"

struct SlideshowPrefs : SharedPrefs<SlideshowPrefs> {
    // Seconds that each image stays.
    Setting<int> delay{"SlideshowDelay", 5};
    Setting<bool> loop{"SlideshowLoop"};
    Setting<bool> shufflePlay{"SlideshowShufflePlay"};
    Setting<bool> fitToScreen{"SlideshowFitToScreen", true};
    // Fade, move in, push and reveal, from 0. Anything else means none.
    Setting<int> transition{"SlideshowTransition"};
    // Seconds.
    ClampedSetting<double> transitionDuration{"SlideshowTDuration", 2, 1, 30};

    Setting<bool> showTitle{"SlideshowEnableTitle"};
    // In a strip below the image, or in it at the left, in the middle and at the right, from 0.
    Setting<int> infoPosition{"SlideshowInfoPos", 2};
    // The title is the file's name, or else the image's caption.
    Setting<bool> infoType{"SlideshowInfoType"};
    // The title tells size and position as well.
    Setting<bool> extendedInfo{"SlideshowExtendedInfo"};

    Setting<bool> playMusic{"SlideshowPlayMusic"};
    // A folder of music.
    PathSetting playlist{"SlideshowPlaylist"};
};
