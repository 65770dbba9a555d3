#pragma once

#include <string>

#include <QByteArray>
#include <QImage>

// Writes pictures in the formats that all programs read: JPEG, PNG and TIFF.
class SystemImageDestination {
public:
    // The bytes of a file of that type ("public.jpeg"), with the image's resolution and colour space. The
    // quality, from 0 to 1, is for lossy types. Throws std::runtime_error.
    static QByteArray encode(const QImage &image, const std::string &type, double quality = 0.8);
};
