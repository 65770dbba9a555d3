/*
 * Turns the pages of a TIFF file into frames. findPages walks the directories and gathers each
 * page with its reduced copies; loadPage then picks the directory to decode, creates the frame,
 * reads the metadata and passes bands of rows to the writer, either through libtiff's RGBA
 * conversion or from the stored samples. All of this shares one libtiff handle with one current
 * directory, so a TIFFPage can be used for reading only while its directory is the open one.
 * Missing rows at the end of a page are reported after all pages are loaded.
 */
#include "TIFFImageSource.h"

#include "ImageContainer.h"
#include "ImageSourceFactory.h"
#include "Samples.h"
#include "TIFFPage.h"
#include "TIFFTags.h"
#include "claims.h"
#include "pageOrientations.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

// Puts a row of a strip or tile where its pixels belong.
template <typename T>
void placeSamples(const TIFFPage &page, const uint8_t *row, int width, size_t pass, T *pixels)
{
    const size_t planes = page.shown.size();
    const size_t count = size_t(width);
    // A separate plane fills every planes-th sample: pass 1 of 3 goes to positions 1, 4, 7 and so
    // on.
    if (page.separate)
        return expandBuffer(row, count, page.type, pixels + pass, planes);
    const size_t samples = size_t(page.samples);
    if (samples == planes)
        return expandBuffer(row, count * samples, page.type, pixels);
    // Some samples aren't shown, so the row is expanded whole and picked from. With 5 samples and
    // 0, 1, 2 and 4 shown, sample 3 of each pixel is dropped.
    std::vector<T> all(count * samples);
    expandBuffer(row, all.size(), page.type, all.data());
    for (size_t i = 0; i < count; ++i) {
        for (const int sample : page.shown)
            *pixels++ = all[i * samples + size_t(sample)];
    }
}

// Beside the index of a colour, it was taken for one.
template <typename T> void widenAlpha(const TIFFPage &page, T *pixels, size_t count)
{
    const size_t planes = page.shown.size();
    // With 4 bits this is 15, and a stored 8 becomes 8 * 255 / 15 = 136 where a full sample is
    // 255.
    const uint32_t largest = (1u << page.type.bits) - 1;
    for (T *alpha = pixels + planes - 1; alpha < pixels + count * planes; alpha += planes)
        *alpha = T(*alpha * uint32_t(fullSample<T>) / largest);
}

// The order counts: alpha must have its full range before colours are divided by it, and Lab is
// converted from straight colours. Indices are left out of the division, as they aren't amounts of
// colour.
template <typename T> void finishPixels(const TIFFPage &page, T *pixels, size_t count)
{
    const int planes = page.format.planes;
    if (page.type.isIndex && page.format.alpha)
        widenAlpha(page, pixels, count);
    if (page.invertsColors)
        invertColors(pixels, count, planes, planes - page.format.alpha);
    if (page.multipliedByAlpha && !page.type.isIndex)
        makeAlphaStraight(pixels, count, planes);
    if constexpr (!std::is_same_v<T, uint16_t>) {
        if (page.format.colorModel == ColorModel::Lab)
            convertLab(pixels, count, planes, page.labCoding);
    }
}

} // namespace

bool TIFFImageSource::checkImageFormat(const Probe &probe)
{
    // The suffix sv keeps the zero bytes, at which a plain C string would end. The character * is
    // 42, the number of the old format, and + is 43, that of the big one.
    constexpr std::string_view starts[] = {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv};
    return std::ranges::any_of(starts, [&](std::string_view start) { return probe.startsWith(start); });
}

void TIFFImageSource::loadImageHeader()
{
    m_tiff = openTIFF(stream());
    if (!m_tiff)
        throw std::runtime_error("The TIFF file has no page");
}

void TIFFImageSource::loadImageData()
{
    const std::vector<Place> pages = findPages();
    if (pages.size() > 1) {
        std::vector<int> orientations;
        std::ranges::transform(pages, std::back_inserter(orientations), &Place::orientation);
        addPageOrientations(metadata(), orientations);
    }
    for (const Place &page : pages)
        loadPage(page);
    // Thrown last, so that damage in one page doesn't keep the following ones from being loaded.
    if (m_endsEarly)
        throw EndOfData();
}

// A page that can't be shown doesn't cost the others.
bool TIFFImageSource::isReadable()
{
    try {
        // Tests the current directory by building its page and checking the memory that it claims.
        // Only a runtime_error counts as unreadable; anything else goes on to the caller.
        checkMemory(TIFFPage(m_tiff.get()).claimedBytes());
        return true;
    } catch (const std::runtime_error &) {
        return false;
    }
}

// Masks and reduced copies are no pages, unless there is nothing else.
std::vector<TIFFImageSource::Place> TIFFImageSource::findPages()
{
    constexpr size_t mostCopies = 32;
    TIFF *tiff = m_tiff.get();
    m_firstDirectory = TIFFCurrentDirOffset(tiff);
    std::vector<Place> pages;
    do {
        const auto kind = tiffField<uint32_t>(tiff, TIFFTAG_SUBFILETYPE, 0);
        // A page of a document has a flag of its own, which is let through here.
        if (!(kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK))) {
            const int orientation = tiffField<uint16_t>(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
            // isReadable looks at the current directory, so it has to be asked before the walk
            // goes on. Orientations above 8 don't exist and count as upright.
            pages.push_back({TIFFCurrentDirOffset(tiff), orientation <= 8 ? orientation : 1, isReadable()});
            uint16_t count = 0;
            const uint64_t *below = nullptr;
            // The array belongs to libtiff and is gone with the next directory, hence the copy at
            // once.
            if (TIFFGetField(tiff, TIFFTAG_SUBIFD, &count, &below))
                pages.back().reducedCopies.assign(below, below + std::min<size_t>(count, mostCopies));
        } else if (!pages.empty()) {
            // A copy or mask in the main chain is counted to the page before it; smallestSufficing
            // sorts the masks out. One that precedes every page is passed over.
            pages.back().reducedCopies.push_back(TIFFCurrentDirOffset(tiff));
        }
        checkAborting();
    } while (TIFFReadDirectory(tiff));
    // Unreadable pages are still in this number.
    container().expectFrames(pages.size());
    std::erase_if(pages, [](const Place &page) { return !page.isReadable; });
    // The first directory is tried even if it was found unreadable, so that loading it tells what
    // is wrong.
    if (pages.empty())
        pages.push_back({m_firstDirectory});
    return pages;
}

TIFFPage TIFFImageSource::openPage(uint64_t directory)
{
    if (!TIFFSetSubDirectory(m_tiff.get(), directory))
        throw EndOfData();
    // Numbers of strips have a meaning within one directory only.
    m_damagedStrip = -1;
    return TIFFPage(m_tiff.get());
}

// The directory of the page or of a copy of it.
uint64_t TIFFImageSource::smallestSufficing(const Place &place, const TIFFPage &page)
{
    // For a page 4000 wide of which 500 are wanted, with copies of 2000, 1000 and 250, the one of
    // 1000 wins: each must be narrower than the best so far, and 250 is too small. Afterwards the
    // last copy tried is still open, so the caller has to open its choice again.
    const KXSize wanted = flags().getScaledSize(page.size);
    uint64_t best = place.page;
    int bestWidth = page.size.width;
    for (const uint64_t directory : place.reducedCopies) {
        try {
            const TIFFPage copy = openPage(directory);
            const auto kind = tiffField<uint32_t>(m_tiff.get(), TIFFTAG_SUBFILETYPE, 0);
            if ((kind & ~FILETYPE_PAGE) == FILETYPE_REDUCEDIMAGE && copy.isCopyOf(page)
                && copy.size.width < bestWidth && copy.size.width >= wanted.width
                && copy.size.height >= wanted.height) {
                best = directory;
                bestWidth = copy.size.width;
            }
        } catch (const std::runtime_error &) {
            // The page does without it.
        }
    }
    return best;
}

void TIFFImageSource::loadPage(const Place &place)
{
    const TIFFPage whole = openPage(place.page);
    const bool looksAtCopies = flags().scaled && !flags().headerOnly && !place.reducedCopies.empty();
    const uint64_t directory = looksAtCopies ? smallestSufficing(place, whole) : place.page;
    const TIFFPage page = looksAtCopies ? openPage(directory) : whole;
    // Asked before createFrame, which adds to the frames.
    const bool first = container().frames().empty();
    createFrame({.fullSize = whole.size, .imageSize = page.size, .format = whole.format});
    checkMemory(page.claimedBytes());
    setUTI("public.tiff");
    // Metadata comes from the current directory, and a reduced copy needn't have the tags of its
    // page. So the page is opened for them, and then the copy again for the pixels.
    if (directory != place.page)
        openPage(place.page);
    readMetadata(first);
    if (directory != place.page)
        openPage(directory);

    if (page.throughRGBA)
        loadRGBA(page);
    else
        withStoredSample(page.format.type, [&](auto sample) { loadSamples<decltype(sample)>(page); });
}

void TIFFImageSource::readMetadata(bool first)
{
    const TagsPassedOver &tagsBeside = tagsPassedOver(m_tiff.get());
    if (first && tagsBeside.hasLayers)
        metadata().addTag(Metadata::ImageIO, Tag::buildTag16(Metadata::Layers, 1));
    // The readers of metadata would copy them.
    if (first && !TIFFIsBigTIFF(m_tiff.get()) && tagsBeside.bytes <= largestMetadata) {
        // Bytes that are already in memory are used; otherwise the file is read by its path.
        const std::span<const uint8_t> file = stream().buffer();
        file.empty() ? metadata().readFile(flags().path) : metadata().readFile(file);
        // These are those of the first directory, which may lie in another way.
        uint16_t orientation = 0;
        // The first page shown may not be in the first directory, for example when that one is a
        // mask or unreadable.
        if (TIFFCurrentDirOffset(m_tiff.get()) != m_firstDirectory
            && TIFFGetField(m_tiff.get(), TIFFTAG_ORIENTATION, &orientation))
            setOrientation(orientation);
        return;
    }
    // Later pages, big files and files with oversized tags get a copy of the current directory's
    // tags instead of a reading of the whole file.
    Metadata &tags = first ? metadata() : frameMetadata();
    tags.readFile(copyTIFFTags(m_tiff.get(), stream()));
    // Without its own, a page would take the first one's.
    if (!tags.getTag(Metadata::Image, TIFFTAG_ORIENTATION))
        tags.addTag(Metadata::Image, Tag::buildTag16(TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT));
}

void TIFFImageSource::loadRGBA(const TIFFPage &page)
{
    // The destructor releases what libtiff holds for the image, also when a band throws.
    struct Image : TIFFRGBAImage {
        ~Image() { TIFFRGBAImageEnd(this); }
    } image{};
    char message[1024];
    if (!TIFFRGBAImageBegin(&image, m_tiff.get(), 1, message))
        throw EndOfData(message);
    // Whoever draws the frame turns it.
    image.orientation = image.req_orientation = ORIENTATION_TOPLEFT;

    loadBands<uint8_t>(page, [&](int top, int rows, uint8_t *pixels) {
        // Moves the conversion to the band. Each uint32_t is one pixel, so the page's format must
        // have four planes of a byte.
        image.row_offset = top;
        return TIFFRGBAImageGet(
                   &image, reinterpret_cast<uint32_t *>(pixels), uint32_t(page.size.width), uint32_t(rows))
            == 1;
    });
}

template <typename T> void TIFFImageSource::loadSamples(const TIFFPage &page)
{
    TIFF *tiff = m_tiff.get();
    const tmsize_t blockBytes = page.byRows ? TIFFScanlineSize(tiff) * page.blockRows
        : page.tiled                        ? TIFFTileSize(tiff)
                                            : TIFFStripSize(tiff);
    // libtiff answers 0 when the size can't be computed.
    if (blockBytes <= 0)
        throw EndOfData();
    // The blocks of a band, and their pixels beside them.
    const auto blocks = uint64_t((int64_t(page.size.width) + page.blockWidth - 1) / page.blockWidth);
    // Checked alone first, so that an absurd size is refused before it is multiplied.
    checkMemory(uint64_t(blockBytes));
    checkMemory(uint64_t(blockBytes) * blocks
        + uint64_t(page.size.width) * uint64_t(page.blockRows) * page.shown.size() * sizeof(T));
    std::vector<uint8_t> block(static_cast<size_t>(blockBytes));
    loadBands<T>(page, [&](int top, int rows, T *pixels) {
        if (!readBlocks(page, top, rows, block, pixels))
            return false;
        finishPixels(page, pixels, size_t(rows) * size_t(page.size.width));
        return true;
    });
}

// Each band is as high as the strips or tiles of the page. Bands that can't be read are zero; those at the
// end are left out, and the picture stays incomplete.
template <typename T, typename Read> void TIFFImageSource::loadBands(const TIFFPage &page, Read read)
{
    const size_t rowSamples = size_t(page.size.width) * size_t(page.format.planes);
    holdMemory(uint64_t(rowSamples) * uint64_t(page.blockRows) * sizeof(T)); // many files have a single strip
    std::vector<T> pixels;
    int missingRows = 0;
    for (int top = 0; top < page.size.height; top += page.blockRows) {
        checkAborting();
        const int rows = std::min(page.blockRows, page.size.height - top);
        // Cleared for each band, or blocks that fail would show pixels of the band before.
        pixels.assign(rowSamples * size_t(rows), 0);
        if (!read(top, rows, pixels.data())) {
            // Only counted for now. If a later band can be read, these rows are written as zeros
            // before it; if none can, they are never written. With bands of 16 rows, a failed
            // third and a good fourth give 16 empty rows and then the fourth.
            missingRows += rows;
            continue;
        }
        const std::vector<T> empty(missingRows ? rowSamples : 0);
        for (; missingRows; --missingRows)
            writer().writeLine(empty);
        writer().writeLines(pixels.data(), rowSamples * sizeof(T), rows);
    }
    // Added to what earlier pages left, so a complete page doesn't clear it.
    m_endsEarly |= missingRows > 0;
}

// Puts the strips or tiles of all planes that make up these rows side by side. False when none can be read.
template <typename T>
bool TIFFImageSource::readBlocks(
    const TIFFPage &page, int top, int rows, std::vector<uint8_t> &block, T *pixels)
{
    TIFF *tiff = m_tiff.get();
    const size_t blockRowBytes = size_t(page.tiled ? TIFFTileRowSize(tiff) : TIFFScanlineSize(tiff));
    const size_t planes = page.shown.size();
    // Interleaved samples arrive together in one pass, separate planes one by one.
    const size_t passes = page.separate ? planes : 1;
    bool arrived = false;
    for (size_t pass = 0; pass < passes; ++pass) {
        const auto plane = uint16_t(page.separate ? page.shown[pass] : 0);
        for (int left = 0; left < page.size.width; left += page.blockWidth) {
            const auto x = uint32_t(left);
            const auto y = uint32_t(top);
            const bool read = page.byRows ? readRows(top, rows, block)
                : page.tiled
                ? TIFFReadTile(tiff, block.data(), x, y, 0, plane) >= 0
                : TIFFReadEncodedStrip(tiff, TIFFComputeStrip(tiff, y, plane), block.data(), -1) >= 0;
            // The place of this block stays zero, and the others of the band are still read.
            if (!read)
                continue;
            arrived = true;
            // The last tile of a row reaches beyond the picture: at 768 of 1000, only 232 of its
            // 256 columns are taken.
            const int columns = std::min(page.blockWidth, page.size.width - left);
            for (int row = 0; row < rows; ++row) {
                const size_t pixel = size_t(row) * size_t(page.size.width) + size_t(left);
                placeSamples(
                    page, &block[size_t(row) * blockRowBytes], columns, pass, pixels + pixel * planes);
            }
        }
    }
    return arrived;
}

// Damage costs the rest of its strip. False when no row can be read.
bool TIFFImageSource::readRows(int top, int rows, std::vector<uint8_t> &block)
{
    TIFF *tiff = m_tiff.get();
    const size_t rowBytes = size_t(TIFFScanlineSize(tiff));
    bool arrived = false;
    for (int i = 0; i < rows; ++i) {
        uint8_t *row = &block[size_t(i) * rowBytes];
        const auto y = uint32_t(top + i);
        const int64_t strip = TIFFComputeStrip(tiff, y, 0);
        // Once a row fails, the following ones of its strip aren't asked for and become zero;
        // reading resumes with the next strip. The number is a member, so this holds from one band
        // to the next.
        if (strip != m_damagedStrip && TIFFReadScanline(tiff, row, y, 0) == 1) {
            arrived = true;
        } else {
            m_damagedStrip = strip;
            std::fill_n(row, rowBytes, 0);
        }
    }
    return arrived;
}

} // namespace KXImageIO
