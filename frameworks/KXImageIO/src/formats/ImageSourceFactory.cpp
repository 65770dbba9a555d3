#include "ImageSourceFactory.h"

#include "AVIFImageSource.h"
#include "BMPImageSource.h"
#include "CGImageSource.h"
#include "EXRImageSource.h"
#include "GIFImageSource.h"
#include "HDRImageSource.h"
#include "ImageSource.h"
#include "JPEGImageSource.h"
#include "JXLImageSource.h"
#include "KOALAImageSource.h"
#include "LRAWImageSource.h"
#include "PFMImageSource.h"
#include "PNGImageSource.h"
#include "PPMImageSource.h"
#include "SGIImageSource.h"
#include "SVGImageSource.h"
#include "TGAImageSource.h"
#include "TIFFImageSource.h"
#include "WebPImageSource.h"
#include "XBMImageSource.h"
#include "XPMImageSource.h"

#include <vector>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

struct Format {
    bool (*checkImageFormat)(const Probe &);
    std::unique_ptr<ImageSource> (*createImageSource)();
};

template <typename Source> constexpr Format format()
{
    return {Source::checkImageFormat,
        []() -> std::unique_ptr<ImageSource> { return std::make_unique<Source>(); }};
}

// The first format that accepts a file reads it: SGI, JPEG, BMP, JPEG XL, camera raw, TIFF, PNG, portable
// bitmaps, PFM, Radiance HDR, OpenEXR, TGA, WebP, AVIF, Koala, XBM, XPM, SVG, GIF, and what the system
// decodes.
constexpr Format formats[] = {
    format<SGIImageSource>(),
    format<JPEGImageSource>(),
    format<BMPImageSource>(),
    format<JXLImageSource>(),
    format<LRAWImageSource>(),
    format<TIFFImageSource>(),
    format<PNGImageSource>(),
    format<PPMImageSource>(),
    format<PFMImageSource>(),
    format<HDRImageSource>(),
    format<EXRImageSource>(),
    format<TGAImageSource>(),
    format<WebPImageSource>(),
    format<AVIFImageSource>(),
    format<KOALAImageSource>(),
    format<XBMImageSource>(),
    format<XPMImageSource>(),
    format<SVGImageSource>(),
    format<GIFImageSource>(),
    format<CGImageSource>(),
};

// Files that are no pictures, by their first bytes.
struct Refused {
    std::string_view signature;
    std::string_view type;
    std::string_view second = {};
    size_t offset = 0;
};
constexpr Refused refused[] = {
    {"\x30\x26\xB2\x75\x8E\x66\xCF\x11\xA6\xD9\x00\xAA\x00\x62\xCE\x6C"sv, "public.wmv"},
    {"RIFF", "public.avi", "AVI LIST", 8},
    {"SQLite format", "public.sqlite"},
    {"\x1A\x45\xDF\xA3\x93\x42\x82\x88matroska"sv, "public.mkv"},
    {"\0\0\0\30ftyp3gp"sv, "public.mpeg-4"},
    {"\0\0\0 ftypM4A \0\0\0\0"sv, "public.mpeg"},
    {"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv, "public.doc"},
    {"<?xml version=", "public.xml"},
};

void refuseOtherFiles(const Probe &probe)
{
    for (const Refused &row : refused) {
        if (probe.startsWith(row.signature) && probe.startsWith(row.second, row.offset))
            throw Unsupported_file_error(std::string(row.type));
    }
}

bool accepts(const Format &format, const Probe &probe)
{
    probe.stream.seek(0);
    try {
        return format.checkImageFormat(probe);
    } catch (const std::exception &) {
        return false;
    }
}

} // namespace

std::unique_ptr<ImageSource> ImageSourceFactory::imageSourceForStream(IOStream &stream)
{
    std::vector<uint8_t> header(4096);
    stream.seek(0);
    header.resize(stream.read(header.data(), header.size()));
    const Probe probe{header, stream};

    // Drawings are XML, which is refused otherwise.
    if (!SVGImageSource::checkImageFormat(probe))
        refuseOtherFiles(probe);
    for (const Format &format : formats) {
        if (!accepts(format, probe))
            continue;
        stream.seek(0);
        return format.createImageSource();
    }
    throw std::runtime_error("Image format not supported");
}

} // namespace KXImageIO
