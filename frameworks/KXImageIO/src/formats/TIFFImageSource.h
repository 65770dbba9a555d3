#pragma once

#include "ImageSource.h"
#include "TIFFHandle.h"

#include <vector>

namespace KXImageIO {

struct Probe;
struct TIFFPage;

// Every page of a TIFF file, old or big, becomes a frame.
class TIFFImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    // Where the directories of a page stand.
    struct Place {
        uint64_t page;
        int orientation = 1;
        bool isReadable = true;
        std::vector<uint64_t> reducedCopies = {};
    };

    bool isReadable();
    std::vector<Place> findPages();
    TIFFPage openPage(uint64_t directory);
    uint64_t smallestSufficing(const Place &place, const TIFFPage &page);
    void loadPage(const Place &place);
    void readMetadata(bool first);

    void loadRGBA(const TIFFPage &page);
    template <typename T> void loadSamples(const TIFFPage &page);
    template <typename T, typename Read> void loadBands(const TIFFPage &page, Read read);
    template <typename T>
    bool readBlocks(const TIFFPage &page, int top, int rows, std::vector<uint8_t> &block, T *pixels);
    bool readRows(int top, int rows, std::vector<uint8_t> &block);

    TIFFHandle m_tiff;
    uint64_t m_firstDirectory = 0;
    int64_t m_damagedStrip = -1; // of a page that is read by rows
    bool m_endsEarly = false;
};

} // namespace KXImageIO
