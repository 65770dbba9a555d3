#pragma once

#include "Edits.h"
#include "OwnValues.h"

#include <filesystem>
#include <map>

// What the user has said of a picture, as the attributes of its file hold it. What the picture says of itself
// isn't mixed in: it is laid under these words when somebody asks.
struct StoredEdits {
    using Attributes = std::map<QByteArray, QByteArray>;

    Edits edits;
    bool saysRating = false; // also that there are no stars
    bool saysFlag = false;
    bool operator==(const StoredEdits &) const = default;

    // What makes no sense counts as missing.
    static StoredEdits of(const Attributes &attributes);
    static StoredEdits read(const std::filesystem::path &file); // throws std::filesystem::filesystem_error
    // What of a file's attributes holds edits.
    static Attributes partOf(const Attributes &attributes);

    // The edits of a picture that says this of itself.
    Edits over(const OwnValues &own) const;
    // The words after which they are these.
    StoredEdits changedTo(const Edits &wanted, const OwnValues &own) const;
    // With everything that was changed between two others.
    StoredEdits withChange(const StoredEdits &before, const StoredEdits &after) const;

    StoredEdits asRead() const; // from a file that they were written to

    // What to write so that a file that holds some edits holds others. An invalid value removes an attribute.
    static std::map<QByteArray, QVariant> changes(const StoredEdits &from, const StoredEdits &to);
    // The same for a new file.
    static std::map<QByteArray, QVariant> attributesOf(const Edits &edits);
};
