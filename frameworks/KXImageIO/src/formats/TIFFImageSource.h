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
    std::vector<uint64_t> findPages();
    void loadPage(uint64_t directory);
    void readMetadata(bool first);

    void loadRGBA(const TIFFPage &page);
    template <typename T> void loadSamples(const TIFFPage &page);
    template <typename T, typename Read> void loadBands(const TIFFPage &page, Read read);
    template <typename T>
    bool readBlocks(const TIFFPage &page, int top, int rows, std::vector<uint8_t> &block, T *pixels);

    TIFFHandle m_tiff;
    bool m_endsEarly = false;
};

} // namespace KXImageIO
