/*
 * Turns the tags of the present TIFF directory into a layer format and a plan for reading the
 * pixels. The constructor reads the layout first, since later defaults depend on the sample count,
 * and the colours last, since they revise the sample type and format set before. Pages whose
 * colours only libtiff can make leave early with four planes and no list of shown samples. Layouts
 * and sample types that can't be handled end in Unsupported.
 */
#include "TIFFPage.h"

#include "LabToRGBConverter.h"
#include "TIFFHandle.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace KXImageIO {

namespace {

// The colours of a pixel. Samples beyond them are alpha or of no use to a viewer.
struct Colors {
    int photometric;
    int count;
    ColorModel model;
};
// The count is the fewest samples a pixel needs for the row to apply.
constexpr Colors colorTable[] = {
    {PHOTOMETRIC_MINISWHITE, 1, ColorModel::Grey},
    {PHOTOMETRIC_MINISBLACK, 1, ColorModel::Grey},
    {PHOTOMETRIC_RGB, 3, ColorModel::RGB},
    {PHOTOMETRIC_PALETTE, 1, ColorModel::Indexed},
    {PHOTOMETRIC_SEPARATED, 4, ColorModel::CMYK},
    {PHOTOMETRIC_CIELAB, 3, ColorModel::Lab},
    {PHOTOMETRIC_ICCLAB, 3, ColorModel::Lab},
};

Colors colorsOf(int photometric, int samples)
{
    const auto *found = std::ranges::find(colorTable, photometric, &Colors::photometric);
    if (found != std::end(colorTable) && found->count <= samples)
        return *found;
    // Reached by photometrics outside the table and by pixels too short for their row: separated
    // inks with 3 samples become RGB, with 2 they become Grey.
    return samples < 3 ? Colors{photometric, 1, ColorModel::Grey} : Colors{photometric, 3, ColorModel::RGB};
}

// JPEG data comes out of its codec as red, green and blue when asked.
bool decodeJPEGToRGB(TIFF *tiff, int photometric, bool separate)
{
    // The setter stands last because it changes the codec: it must run only for contiguous YCbCr
    // in JPEG.
    return photometric == PHOTOMETRIC_YCBCR && !separate
        && tiffField<uint16_t>(tiff, TIFFTAG_COMPRESSION, 0) == COMPRESSION_JPEG
        && TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
}

// What only libtiff turns into colours.
bool needsRGBA(int photometric)
{
    constexpr int photometrics[] = {
        PHOTOMETRIC_YCBCR, PHOTOMETRIC_ITULAB, PHOTOMETRIC_LOGL, PHOTOMETRIC_LOGLUV};
    return std::ranges::count(photometrics, photometric);
}

BitmapType bitmapType(const TIFFSampleType &type)
{
    if (type.isFloat)
        return type.bits > 32 ? BitmapType::Double : BitmapType::Float;
    struct Width {
        int bits;
        BitmapType type;
    };
    // Sorted by bits, as lower_bound needs. The first width not below the sample's wins: 12 bits
    // give UInt16, and 32 find the row of 64 and give UInt32. readSampleType lets no wider integer
    // through, so a row is always found.
    constexpr Width widths[] = {
        {1, BitmapType::Bit1},
        {2, BitmapType::Bit2},
        {4, BitmapType::Bit4},
        {8, BitmapType::UInt8},
        {16, BitmapType::UInt16},
        {24, BitmapType::UInt24},
        {64, BitmapType::UInt32},
    };
    return std::ranges::lower_bound(widths, type.bits, {}, &Width::bits)->type;
}

} // namespace

TIFFPage::TIFFPage(TIFF *tiff)
{
    readLayout(tiff);
    readSampleType(tiff);
    readResolution(tiff);
    readProfile(tiff);

    int photometric = tiffField<uint16_t>(
        tiff, TIFFTAG_PHOTOMETRIC, samples < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    // The codec now delivers RGB, so the page must not take the RGBA way that YCbCr would.
    if (decodeJPEGToRGB(tiff, photometric, separate))
        photometric = PHOTOMETRIC_RGB;
    throughRGBA = needsRGBA(photometric);
    if (throughRGBA) {
        char reason[1024];
        if (!TIFFRGBAImageOK(tiff, reason))
            throw Unsupported();
        format.planes = 4;
        format.alpha = true;
        return;
    }
    // Has to precede readColors, because readLab may replace this type and hands the result to its
    // converter.
    format.type = bitmapType(type);
    readColors(tiff, photometric);

    constexpr int tallestStrip = 1024;
    constexpr int rowsOfBand = 64;
    // A contiguous page in one strip of 5000 rows is read in blocks of 64; a strip of 1024 rows
    // stays whole.
    byRows = !tiled && !separate && blockRows > tallestStrip;
    if (byRows)
        blockRows = rowsOfBand;
}

// A fax holds a blank row in one bit, yet each of its pixels takes time.
uint64_t TIFFPage::claimedBytes() const
{
    constexpr int leastBits = 6;
    // A fax of 1000 by 1000 pixels claims 750000 bytes instead of 125000, while RGB of 8 bits
    // claims its true 3000000.
    return uint64_t(size.area()) * uint64_t(std::max(samples * type.bits, leastBits)) / 8;
}

bool TIFFPage::isCopyOf(const TIFFPage &page) const
{
    // The height this page would have at the other's proportions. Rounding may shift it, so less
    // than two rows of difference pass: 500 by 375 matches 4000 by 3001, which gives 375.125.
    const double height = double(size.width) * page.size.height / page.size.width;
    return std::abs(height - size.height) < 2 && format.planes == page.format.planes
        && format.type == page.format.type && format.alpha == page.format.alpha
        && format.colorModel == page.format.colorModel && !format.palette;
}

void TIFFPage::readLayout(TIFF *tiff)
{
    const auto width = tiffField<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH, 0);
    const auto height = tiffField<uint32_t>(tiff, TIFFTAG_IMAGELENGTH, 0);
    constexpr auto most = uint32_t(std::numeric_limits<int>::max());
    if (!width || width > most || !height || height > most)
        throw Unsupported();
    size = {int(width), int(height)};
    samples = tiffField<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    separate = tiffField<uint16_t>(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) == PLANARCONFIG_SEPARATE
        && samples > 1;

    tiled = TIFFIsTiled(tiff);
    const auto columns = tiled ? tiffField<uint32_t>(tiff, TIFFTAG_TILEWIDTH, 0) : width;
    const auto rows = tiffField<uint32_t>(tiff, tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, height);
    if (!columns || !rows || columns > most)
        throw Unsupported();
    blockWidth = int(columns);
    // A strip may claim far more rows than the page has; the height bounds it and keeps the cast
    // in range.
    blockRows = int(std::min(rows, height));
}

void TIFFPage::readSampleType(TIFF *tiff)
{
    type.bits = tiffField<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    const int kind = tiffField<uint16_t>(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
    type.isSigned = kind == SAMPLEFORMAT_INT;
    type.isFloat = kind == SAMPLEFORMAT_IEEEFP;
    const bool isComplex = kind == SAMPLEFORMAT_COMPLEXINT || kind == SAMPLEFORMAT_COMPLEXIEEEFP;
    // Integers of 1 to 32 bits or 64 pass, so 12 does and 40 doesn't. bitmapType and the expansion
    // rely on this.
    const bool known = type.isFloat ? type.bits == 16 || type.bits == 24 || type.bits == 32 || type.bits == 64
                                    : (type.bits >= 1 && type.bits <= 32) || type.bits == 64;
    if (isComplex || !known)
        throw Unsupported();
}

void TIFFPage::readColors(TIFF *tiff, int photometric)
{
    Colors colors = colorsOf(photometric, samples);
    // Other ink sets show their first three samples as RGB, inverted below.
    if (colors.model == ColorModel::CMYK
        && tiffField<uint16_t>(tiff, TIFFTAG_INKSET, INKSET_CMYK) != INKSET_CMYK)
        colors = {photometric, 3, ColorModel::RGB};
    // A file can't tell the colours of other inks, but more of them is darker.
    invertsColors = photometric == PHOTOMETRIC_MINISWHITE
        || (photometric == PHOTOMETRIC_SEPARATED && colors.model != ColorModel::CMYK);
    format.colorModel = colors.model;
    shown.resize(size_t(colors.count));
    std::iota(shown.begin(), shown.end(), 0);
    // Nothing downstream can hold four inks and alpha.
    if (colors.model != ColorModel::CMYK)
        readAlpha(tiff, photometric);
    format.planes = int(shown.size());

    if (colors.model == ColorModel::Indexed)
        readPalette(tiff);
    if (colors.model == ColorModel::Lab)
        readLab(tiff, photometric);
}

void TIFFPage::readAlpha(TIFF *tiff, int photometric)
{
    const int colors = int(shown.size());
    uint16_t count = 0;
    const uint16_t *kinds = nullptr;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds);
    // Kind i describes sample colors + i. For RGB with kinds unspecified and unassociated, sample
    // 4 becomes alpha and shown holds 0, 1, 2, 4. The second bound keeps a long tag from naming
    // samples the pixel lacks.
    for (int i = 0; i < count && colors + i < samples; ++i) {
        if (kinds[i] == EXTRASAMPLE_UNSPECIFIED)
            continue;
        multipliedByAlpha = kinds[i] == EXTRASAMPLE_ASSOCALPHA;
        format.alpha = true;
        shown.push_back(colors + i);
        return;
    }
    // Many programs write a fourth sample without a word about it.
    if (photometric == PHOTOMETRIC_RGB && samples > colors) {
        format.alpha = true;
        shown.push_back(colors);
    }
}

void TIFFPage::readPalette(TIFF *tiff)
{
    const uint16_t *red = nullptr;
    const uint16_t *green = nullptr;
    const uint16_t *blue = nullptr;
    // Without a usable table the indices are shown as grey levels.
    if (type.isFloat || type.bits > 16 || !TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) {
        format.colorModel = ColorModel::Grey;
        return;
    }
    // Indices must be neither scaled nor shifted by a sign bit when they are expanded.
    type.isIndex = true;
    type.isSigned = false;
    const size_t count = size_t(1) << type.bits;
    const auto isWide = [&](const uint16_t *values) {
        return std::any_of(values, values + count, [](uint16_t value) { return value > 255; });
    };
    // Some programs fill the table with bytes, others leave the lower ones zero.
    const int shift = isWide(red) || isWide(green) || isWide(blue) ? 8 : 0;
    Palette palette(count);
    for (size_t i = 0; i < count; ++i)
        palette[i] = {uint8_t(red[i] >> shift), uint8_t(green[i] >> shift), uint8_t(blue[i] >> shift)};
    format.palette = std::make_shared<const Palette>(std::move(palette));
}

void TIFFPage::readLab(TIFF *tiff, int photometric)
{
    if (!type.isFloat && type.bits != 8 && type.bits != 16)
        throw Unsupported();
    type.isSigned = false; // L never is, whatever the file says of all three
    labCoding = type.isFloat                ? LabCoding::Real
        : photometric == PHOTOMETRIC_CIELAB ? LabCoding::Signed
                                            : LabCoding::Offset;
    // Wider integers and real samples are expanded to float; only 8-bit samples stay bytes.
    if (type.bits != 8)
        format.type = BitmapType::Float;
    // Files that don't tell mean daylight of 5000 kelvin, as libtiff knows.
    constexpr float daylight[] = {0.3457f, 0.3585f};
    const float *white = nullptr;
    // The third coordinate, 1 - x - y, has to stay positive too.
    const bool valid = TIFFGetFieldDefaulted(tiff, TIFFTAG_WHITEPOINT, &white) && white[0] > 0 && white[1] > 0
        && white[0] + white[1] < 1;
    if (!valid)
        white = daylight;
    format.converter = std::make_shared<const LabToRGBConverter>(white[0], white[1], format.type);
}

void TIFFPage::readResolution(TIFF *tiff)
{
    const int unit = tiffField<uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    // 118.11 dots per centimetre become 300 per inch.
    const float perInch = unit == RESUNIT_CENTIMETER ? 2.54f : 1;
    const float horizontal = tiffField<float>(tiff, TIFFTAG_XRESOLUTION, 72) * perInch;
    const float vertical = tiffField<float>(tiff, TIFFTAG_YRESOLUTION, 72) * perInch;
    constexpr float most = 1e6f;
    // NaN fails these comparisons too. Values out of range leave the format's resolution
    // untouched, and the upper bound keeps the rounding within int.
    if (horizontal >= 1 && horizontal < most && vertical >= 1 && vertical < most) {
        format.horizontalResolution = int(std::lround(horizontal));
        format.verticalResolution = int(std::lround(vertical));
    }
}

void TIFFPage::readProfile(TIFF *tiff)
{
    uint32_t count = 0;
    const uint8_t *bytes = nullptr;
    // The bytes belong to libtiff. An empty tag counts as no profile.
    if (TIFFGetField(tiff, TIFFTAG_ICCPROFILE, &count, &bytes) && count)
        format.profile = std::make_shared<const ICCProfile>(bytes, bytes + count);
}

} // namespace KXImageIO
