#pragma once

#include "Edits.h"
#include "IPTCPreset.h"
#include "Metadata.h"

#include <QByteArray>
#include <QSize>
#include <QStringList>

// What a saved file says of itself, as the blocks that encoders take. Only listed fields are carried over:
// maker notes, serial numbers and previews of the uncropped picture stay behind.
struct SavedMetadata {
    enum class ColorSpace { SRGB = 1, AdobeRGB = 2, Other = 0xFFFF }; // as Exif numbers them

    const KXImageIO::Metadata &source;
    const Edits &edits;
    const IPTCPreset &preset;
    bool isIncluded = true; // else only camera, orientation, program and date
    QSize size = {}; // of the saved pixels
    int orientation = 1;
    ColorSpace colorSpace = ColorSpace::Other;
    QSize resolution = {}; // dots an inch
    bool isJPEG = false; // for which Exif demands a few tags more

    QByteArray exif() const;
    QByteArray iptc() const;
    QByteArray xmp() const; // what IPTC has no field for, and what it has for the formats that know only XMP

private:
    QStringList textsOf(const ConversionTag &field) const; // one for each time that it stands there
    QStringList keywords() const;
};
