#pragma once

#include <string>
#include <vector>

#include <QByteArray>
#include <QImage>

namespace Exiv2 {
class ExifData;
class IptcData;
class XmpData;
} // namespace Exiv2

// Makes files of pictures in the formats that all programs read: JPEG, PNG and TIFF. To save one, write its
// bytes with a FileReplacement. All functions throw std::exception.
class SystemImageDestination {
public:
    // Types are named like "public.jpeg". Resolutions and colour spaces are those of the frames; TIFF takes
    // them all, the others one. The quality, from 0 to 1, is for JPEG.
    static QByteArray encode(
        const std::vector<QImage> &frames, const std::string &type, double quality = 0.8);
    // The same file with this metadata; its pixels stay as they are.
    static QByteArray withMetadata(const QByteArray &file, const Exiv2::ExifData &exif,
        const Exiv2::IptcData &iptc, const Exiv2::XmpData &xmp);
};
