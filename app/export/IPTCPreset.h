#pragma once

#include "Edits.h"

#include <span>

#include <QStringList>
#include <QVariantMap>

// A field of IPTC, as presets, edits and files name it.
struct ConversionTag {
    const char *imageKey; // in presets, behind IVMakeIPTCTag()
    const char *name; // in dotted keys
    bool appends = false; // else a value that is there stays, unless the preset replaces
    const char *xmpKey = nullptr; // where XMP has a place for it

    QString metadataKey() const { return QString("Exif.IPTC.") + name; }
};

// All that are saved, but for the keywords.
std::span<const ConversionTag> iptcConversionTags();

// Values that the user chose for pictures about to be saved or changed.
struct IPTCPreset {
    QVariantMap values = {}; // by the keys of IVMakeIPTCTag()
    bool replaces = true; // else they add to what a picture has

    bool has(const ConversionTag &field) const;
    // Whether it empties names of the place and gives none. Coordinates would still tell it.
    bool hidesPlace() const;
    // What becomes of a picture's own. Where the preset has nothing, that stays.
    QString merged(const ConversionTag &field, const QString &existing) const;
    QStringList mergedKeywords(const QStringList &existing) const;
    QList<KXColorTag> mergedTags(const QList<KXColorTag> &existing) const;
    // Changes only the preset's fields, and none to what the file says anyway: that is given by metadata
    // keys.
    void mergeInto(Edits &edits, const QVariantMap &ofFile) const;
};
