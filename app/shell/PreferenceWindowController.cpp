#include "PreferenceWindowController.h"

#include "DisplayPreferencePane.h"
#include "FontsAndColorsPreferencePane.h"
#include "MapsPreferencePane.h"
#include "SlideshowPreferencePane.h"
#include "WebAccountsPreferencePane.h"
#include "text.h"

PreferenceWindowController::PreferenceWindowController()
{
    addPreferencePane(new DisplayPreferencePane, text("General"), "prefs_General");
    addPreferencePane(new FontsAndColorsPreferencePane, text("Fonts & Colors"), "prefs_FontsAndColors");
    addPreferencePane(new SlideshowPreferencePane, text("Slideshow"), "prefs_Slideshow");
    addPreferencePane(new MapsPreferencePane, text("Maps"), "prefs_MapsPrefs");
    addPreferencePane(new WebAccountsPreferencePane, text("Web Accounts"), "prefs_WebAccounts");
}
