#pragma once

#include <filesystem>

#include <exiv2/xmp_exiv2.hpp>

#include <QByteArray>

// What phones store in a picture's file beside the picture.

// The movie of the moment, where the metadata tell that it stands behind a JPEG. Else empty.
QByteArray movieBehind(const std::filesystem::path &picture, const Exiv2::XmpData &xmp);
// So that others find it there.
void tellOfMovie(Exiv2::XmpData &xmp, qsizetype size);

// However it is stored.
bool hasMovie(const std::filesystem::path &picture);
// A second picture that tells how much brighter an HDR screen shows each part of the first one.
bool hasGainMap(const std::filesystem::path &picture);
