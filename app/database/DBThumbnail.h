#pragma once

#include <QByteArray>

// What the database keeps of a picture file.
// The picture is as its file has it: edits are drawn on it later, so that none of them decodes the file
// again.
struct DBThumbnail {
    QByteArray thumbnail; // an encoded picture
    QByteArray metadata; // as the image library stores it
    double tmsCreate = 0; // the version of the file that both are of, in seconds since 1970
    QByteArray alias = {}; // what tells files of the same date apart
};
