#pragma once

#include "IPTCPreset.h"
#include "OutputPicture.h"

#include <string>

#include <QColor>
#include <QDateTime>

// How pictures are to be saved. A value, so workers never ask a window.
struct SaveSettings {
    std::string type = "public.jpeg";
    EncoderOptions encoder = {};

    // Pictures are scaled down to fit. A side below 1 sets no limit.
    QSize box = {0, 0};
    bool turnsBox = false; // each picture gets the box the way round in which it comes out larger

    bool orientBitmap = true; // pixels are turned upright; else, where the format can, a tag tells how
    bool keepsAlpha = false; // where the format can; else the picture lies on the background
    QColor background = Qt::white;
    int frame = 0; // for a format that holds a single one

    bool includeMetadata = true;
    IPTCPreset preset = {};
    QDateTime date = {}; // that the file bears; without one that of the moment

    // For an upright picture of this size; never above 1.
    double scaleFor(QSize size) const;
};
