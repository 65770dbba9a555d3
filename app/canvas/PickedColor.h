#pragma once

#include <QColor>

// One pixel on its way through the adjustments, in sRGB. Invalid colours for no pixel.
struct PickedColor {
    QColor unadjusted;
    QColor beforeLevels;
    QColor beforeCurve;
    QColor adjusted;
};
