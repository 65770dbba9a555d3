#include "PreferenceWindowController.h"

#include "DisplayPreferencePane.h"
#include "FontsAndColorsPreferencePane.h"
#include "MapsPreferencePane.h"
#include "SlideshowPreferencePane.h"
#include "SoftwareUpdatePreferencePane.h"
#include "WebAccountsPreferencePane.h"
#include "helpButton.h"
#include "text.h"

PreferenceWindowController::PreferenceWindowController(Updater &updater)
{
    addPreferencePane(new DisplayPreferencePane, text("General"), "prefs_General", "#generalpreferences");
    addPreferencePane(new FontsAndColorsPreferencePane, text("Fonts & Colors"), "prefs_FontsAndColors",
        "#fontsandcolorpreferences");
    addPreferencePane(
        new SlideshowPreferencePane, text("Slideshow"), "prefs_Slideshow", "#slideshowpreferences");
    addPreferencePane(new MapsPreferencePane, text("Maps"), "prefs_MapsPrefs", "#mapspreferences");
    addPreferencePane(
        new WebAccountsPreferencePane, text("Web Accounts"), "prefs_WebAccounts", "#webaccountspreferences");
    addPreferencePane(new SoftwareUpdatePreferencePane(updater), text("Software Update"),
        "prefs_SoftwareUpdate", "#softwareupdatepreferences");
    connect(this, &KXPreferenceWindowController::helpWanted, this, showAnchorHelp);
}
