#pragma once

#include "IVEditingObject.h"

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <QDateTime>
#include <QSize>

namespace KXImageIO {
class Metadata;
}
class Picture;

// What a file says of itself, small enough to be kept for every image. It is the same whether it comes from
// the file's header, from the decoded picture or from a stored thumbnail: all three give described metadata.
struct FileFacts {
    explicit FileFacts(const KXImageIO::Metadata &described);

    IVEditingObject::OwnValues own;
    std::optional<GeoLocation> location;
    QSize size; // of the first frame, as stored
    int orientation = 1;
    std::vector<int> pageOrientations; // empty when all frames lie like the first
    int numberOfFrames = 1; // a header tells of the first only
    QString colorSpace;
    QString colorProfile;
    QString mimeType; // by the content; empty where the name tells more
    QDateTime movieDate;
};

// These metadata, and as further tags what only the picture knows.
KXImageIO::Metadata describedMetadata(const Picture &picture, const KXImageIO::Metadata &metadata);
// The same without decoding. Empty for a file that says nothing.
KXImageIO::Metadata describedMetadata(const std::filesystem::path &file, bool mayBeMovie);
