#pragma once

#include <filesystem>
#include <stop_token>

#include <exiv2/xmp_exiv2.hpp>

#include <QByteArray>

// What phones store in a picture's file beside the picture.
struct PhoneExtras {
    QByteArray movie; // of the moment, where the metadata tell that it stands behind a JPEG
    bool hasMovie = false; // however it is stored
    bool hasGainMap = false; // a second picture that tells how much brighter an HDR screen shows each part

    // Goes through the file once. After a stop, some of it may be missing.
    static PhoneExtras of(
        const std::filesystem::path &picture, const Exiv2::XmpData &xmp, const std::stop_token &stop);
};

// So that others find the movie.
void tellOfMovie(Exiv2::XmpData &xmp, qsizetype size);
