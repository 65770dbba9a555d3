#include "rawPicture.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include <tiffio.h>

using KXImageIO::KXSize;

namespace {

constexpr int width = 120;
constexpr int height = 80;

void writeRows(TIFF *tiff, const void *evenRow, const void *oddRow, int count)
{
    for (int y = 0; y < count; ++y)
        TIFFWriteScanline(tiff, const_cast<void *>(y % 2 ? oddRow : evenRow), uint32_t(y), 0);
}

void setLayout(TIFF *tiff, KXSize size, int samples, int bits, int photometric, int compression)
{
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, size.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, size.height);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, size.height);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
}

// A filter of one colour lies over each pixel: red and green in even rows, green and blue in odd ones.
void writeSensor(TIFF *tiff)
{
    setLayout(tiff, {width, height}, 1, 16, PHOTOMETRIC_CFA, COMPRESSION_NONE);
    TIFFSetField(tiff, TIFFTAG_CFAREPEATPATTERNDIM, std::vector<uint16_t>{2, 2}.data());
    TIFFSetField(tiff, TIFFTAG_CFAPATTERN, 4, std::vector<uint8_t>{0, 1, 1, 2}.data());
    std::vector<uint16_t> evenRow(width, 3000);
    std::vector<uint16_t> oddRow(width, 3000);
    for (size_t x = 0; x < width; x += 2) {
        if (x < width / 2)
            evenRow[x] = 60000;
        else
            oddRow[x + 1] = 60000;
    }
    writeRows(tiff, evenRow.data(), oddRow.data(), height);
}

void writePreview(TIFF *tiff, KXSize size)
{
    setLayout(tiff, size, 3, 8, PHOTOMETRIC_YCBCR, COMPRESSION_JPEG);
    TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE);
    TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    TIFFSetField(tiff, TIFFTAG_JPEGTABLESMODE, 0); // a whole JPEG file in one strip
    std::vector<uint8_t> row(size_t(size.width) * 3);
    for (size_t x = 0; x < size_t(size.width); ++x)
        row[x * 3 + 1] = 200;
    writeRows(tiff, row.data(), row.data(), size.height);
}

} // namespace

void writeRawPicture(const std::filesystem::path &path, KXSize preview)
{
    const bool hasPreview = !preview.isEmpty();
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(TIFFOpen(path.c_str(), "w"), TIFFClose);
    TIFFSetField(tiff.get(), TIFFTAG_DNGVERSION, std::vector<uint8_t>{1, 4, 0, 0}.data());
    TIFFSetField(tiff.get(), TIFFTAG_MAKE, "Vosk");
    TIFFSetField(tiff.get(), TIFFTAG_MODEL, "Pinhole");
    TIFFSetField(tiff.get(), TIFFTAG_UNIQUECAMERAMODEL, "Vosk Pinhole");
    TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP);
    // The camera sees the colours of a screen.
    const std::vector<float> fromXYZ{3.24f, -1.54f, -0.5f, -0.97f, 1.88f, 0.04f, 0.06f, -0.2f, 1.06f};
    TIFFSetField(tiff.get(), TIFFTAG_COLORMATRIX1, 9, fromXYZ.data());
    TIFFSetField(tiff.get(), TIFFTAG_ASSHOTNEUTRAL, 3, std::vector<float>{1, 1, 1}.data());
    if (hasPreview)
        TIFFSetField(tiff.get(), TIFFTAG_SUBIFD, 1, std::vector<uint64_t>{0}.data());
    writeSensor(tiff.get());
    TIFFWriteDirectory(tiff.get());
    if (hasPreview) {
        writePreview(tiff.get(), preview);
        TIFFWriteDirectory(tiff.get());
    }
}
