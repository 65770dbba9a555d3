#pragma once

#include <vector>

#include <QString>

// What a metadata preset can hold about an image.
struct IPTCField {
    // Stored presets have these.
    QString key;
    QString title;
    enum Kind { Text, Date, DateAndTime } kind = Text;
    QString timeKey = {}; // where the time of a DateAndTime goes
};

// In the order in which the user sees them.
const std::vector<IPTCField> &iptcFields();

// The key of a field's value in a metadata preset.
QString IVMakeIPTCTag(const QString &key);
