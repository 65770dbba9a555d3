#pragma once

#include "Edits.h"

#include <filesystem>

// The edits as a file's attributes hold them.
struct StoredEdits {
    Edits edits;
    bool hasRating = false; // 0 stars can be the user's word
    bool isEmpty = true; // nobody ever edited the file
    // Attributes that could not be read, or that make no sense. Their edits are empty, and they must not be
    // written over.
    QList<QByteArray> unreadable;

    static StoredEdits read(const std::filesystem::path &file);

    // What to write so that a file that holds some edits holds others. An invalid value removes an attribute.
    static std::map<QByteArray, QVariant> changes(const Edits &from, const Edits &to);
};
