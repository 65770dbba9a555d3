#include "DamagedFileTest.h"

namespace {

// One row for every way in which a format stores pixels.
const Maker makers[] = {
    {"JPEG", "convert photo.png JPG:picture && exiftool -q -Artist=me -XMP:Title=a -IPTC:City=b picture"},
    {"JPEGinPasses", "convert photo.png -interlace JPEG JPG:picture"},
    {"JPEGinks", "convert photo.png -colorspace CMYK JPG:picture"},
    {"PNG", "convert alpha.png -set comment text PNG:picture"},
    {"PNGinterlaced", "convert photo.png -interlace PNG PNG:picture"},
    {"PNGpalette", "convert few.png -type palette PNG8:picture"},
    {"BMP", "convert photo.png BMP3:picture"},
    {"BMPwithColorMap", "convert photo.png -colors 99 -compress none BMP3:picture"},
    {"BMPwithRunLengths", "convert few.png -type palette -compress RLE BMP3:picture"},
    {"BMPwithMasks", "convert alpha.png BMP:picture"},
    {"PlainBits", "convert bits.png -compress none PBM:picture"},
    {"PlainColors", "convert photo.png -compress none PPM:picture"},
    {"RawColors", "convert photo.png PPM:picture"},
    {"PAM", "convert alpha.png -depth 16 PAM:picture"},
    {"PFM", "convert photo.png PFM:picture"},
    {"HDR", "convert photo.png HDR:picture"},
    {"XPM", "convert few.png XPM:picture"},
    {"XBM", "convert bits.png XBM:picture"},
    {"Koala", "{ printf '\\000\\140'; head -c 10001 /dev/zero | tr '\\000' '\\033'; } >picture"},
    {"SGI", "convert photo.png -compress none SGI:picture"},
    {"SGIwithRunLengths", "convert alpha.png -compress RLE SGI:picture"},
    {"TGA", "convert alpha.png TGA:picture"},
    {"TGAwithRunLengths", "convert photo.png -compress RLE TGA:picture"},
    {"TGAwithColorMap", "pngtopam few.png | pamtotga -cmap >picture"},
    {"TIFF", "convert photo.png -compress zip TIFF:picture"},
    {"TIFFinTilesOfPlanes",
        "convert photo.png TIFF:strips && tiffcp -p separate -t -w 16 -l 16 strips picture"},
    {"TIFFwithPalette", "convert few.png -type palette TIFF:picture"},
    {"TIFFofYCbCr", "convert photo.png -colorspace YCbCr -compress lzw TIFF:picture"},
    {"TIFFwithJPEG", "convert photo.png TIFF:strips && tiffcp -8 -c jpeg strips picture"},
    {"EXR", "convert photo.png EXR:picture"},
    {"EXRinTiles", "convert photo.png EXR:rows.exr && exrmaketiled -t 8 8 -z piz rows.exr picture"},
    {"CameraRaw", "cp raw.dng picture"},
    {"JXL", "cjxl alpha.png picture"},
    {"JXLWithHiddenFrame", "cjxl --progressive_dc=1 alpha.png picture"},
    {"WebP", "cwebp alpha.png -o picture"},
    {"WebPAnimation", "img2webp -lossless few.png bits.png -o picture"},
    {"AVIF", "avifenc -s 9 alpha.png picture"},
    {"GIF", "convert few.png bits.png GIF:picture"},
    {"SVG", "echo '<svg xmlns=\"http://www.w3.org/2000/svg\"><circle r=\"9\"/></svg>' >picture"},
};

INSTANTIATE_TEST_SUITE_P(Formats, DamagedFileTest, testing::ValuesIn(makers),
    [](const auto &info) { return std::string(info.param.name); });

} // namespace
