#pragma once

#include "Edits.h"

#include <optional>

#include <QSize>
#include <QString>

// What is true of a picture, seen or not: the user's edits over what its file says.
struct PictureFacts {
    Edits edits; // rating and keywords are the file's own until the user says otherwise
    std::optional<GeoLocation> location;
    int orientation = 1; // 1 to 8, of the first frame
    QSize size; // as displayed, in image pixels; empty for a file that is no picture
    QString colorSpace; // "RGB", "CMYK" …; empty for movies and documents
    QString colorProfile;
};
