#pragma once

#include "ImageOrder.h"

#include <span>

#include <QStringList>

// The columns of the list view.
struct ListColumn {
    enum Number {
        Thumbnail,
        Name,
        FileSize,
        Date,
        Rating,
        Flag,
        PixelSize,
        AspectRatio,
        Aperture,
        ExposureTime,
        ExposureBias,
        ISO,
        FocalLength,
        Model,
        ExifDate,
        Kind,
        Latitude,
        Longitude,
        Keywords,
    };

    Number number; // its place in all()
    const char *identifier; // in settings
    int width; // points, for texts of the usual size
    SortKey sortKey;
    QString (*text)(const IVImage &image); // reads the file; none where the view knows by itself
    bool isDefault; // shown until the user chooses
    const char *title = identifier;

    static std::span<const ListColumn> all();
    static QStringList texts(const IVImage &image); // of all columns

    // The identifiers of those shown, in their order.
    static QStringList shown();
};
