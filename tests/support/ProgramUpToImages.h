#pragma once

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "GeneralPrefs.h"
#include "IVEditingManager.h"
#include "ImageManager.h"
#include "MapsPrefs.h"
#include "SlideshowPrefs.h"
#include "VolumeTable.h"

// What the whole program shares, in its start order, for tests and benchmarks of some folders. Each struct
// goes as far up as its name says.
struct ProgramUpToImages {
    Settings settings{""};
    GeneralPrefs generalPrefs;
    BrowserPrefs browserPrefs;
    DisplayPrefs displayPrefs;
    MapsPrefs mapsPrefs;
    SlideshowPrefs slideshowPrefs;
    FontsAndColorsPrefs fontsAndColorsPrefs;
    VolumeTable volumes;
    IVEditingManager edits;
    ImageManager images;
};
