#pragma once

#include "Setting.h"

// Settings that a file may hold, and that nothing acts on.

struct PDFPrefs {
    Setting<bool> autoScales{"PDFAutoScales"};
    Setting<float> scaleFactor{"PDFScaleFactor"};
    Setting<int> displayMode{"PDFDisplayMode"};
};

struct StoredOnlyPrefs {
    Setting<int> preloadNextImage{"PreloadNextImage"};
    Setting<int> preloadPrevImage{"PreloadPrevImage"};
    Setting<QVariantMap> saveInfo{"SaveInfo"};
    Setting<QVariantList> searchSettingsList{"SearchSettingsList"};
};
