#pragma once

#include <QStringList>

namespace KXImageIO {
class Metadata;
} // namespace KXImageIO

// What a picture says of itself. It holds until the user says otherwise.
struct OwnValues {
    int rating = 0;
    QStringList keywords = {};
    bool operator==(const OwnValues &) const = default;

    static OwnValues of(const KXImageIO::Metadata &metadata);
};
