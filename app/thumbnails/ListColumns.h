#pragma once

#include "ImageOrder.h"

#include <span>

#include <QStringList>

// The columns of the list view.
struct ListColumn {
    enum Number { Thumbnail = 0, Name = 1, Rating = 4, Flag = 5 }; // the others only show texts

    QString identifier; // in settings
    int width; // points
    SortKey sortKey;
    QString (*text)(const IVImage &image); // reads the file; none where the view knows by itself
    bool isDefault; // shown until the user chooses
    QString title = identifier;

    static std::span<const ListColumn> all();
    static QStringList texts(const IVImage &image); // of all columns

    // The identifiers of those shown, in their order.
    static QStringList shown();
};
