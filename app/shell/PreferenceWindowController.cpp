#include "PreferenceWindowController.h"

#include "DisplayPreferencePane.h"
#include "FontsAndColorsPreferencePane.h"
#include "SlideshowPreferencePane.h"
#include "text.h"

PreferenceWindowController::PreferenceWindowController()
{
    addPreferencePane(new DisplayPreferencePane, text("General"), "prefs_General");
    addPreferencePane(new FontsAndColorsPreferencePane, text("Fonts & Colors"), "prefs_FontsAndColors");
    addPreferencePane(new SlideshowPreferencePane, text("Slideshow"), "prefs_Slideshow");
}
