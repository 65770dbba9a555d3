#pragma once

#include "Edits.h"

#include <filesystem>
#include <set>

// The edits as a file's attributes hold them.
struct StoredEdits {
    Edits edits;
    std::set<QByteArray> attributes = {}; // that say something: 0 stars can be the user's word
    bool isEmpty = true; // the file has no attributes of ours
    bool isUnread = false; // they are there, but the disk gives none: the edits are those that were known

    // What makes no sense counts as missing.
    static StoredEdits read(const std::filesystem::path &file, const Edits &known);

    // What to write so that a file that holds some edits holds others. An invalid value removes an attribute.
    static std::map<QByteArray, QVariant> changes(const Edits &from, const Edits &to);
    // What one attribute holds of some edits. Invalid for none.
    static QVariant value(const QByteArray &attribute, const Edits &edits);
};
