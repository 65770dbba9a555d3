#pragma once

#include "BitmapImageSource.h"
#include "ByteCursor.h"

namespace KXImageIO {

struct Probe;

// The pictures of Silicon Graphics' machines. Each colour is a picture of its own, the bottom row first.
class SGIImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    // One row of one colour.
    struct Scanline {
        int64_t offset;
        size_t length;
    };

    void readScanlineTable();
    template <typename Sample> void loadRows();
    template <typename Sample> void loadScanline(const Scanline &scanline, Sample *row);

    int m_width = 0;
    int m_height = 0;
    int m_channels = 1;
    int m_sampleBytes = 1;
    bool m_runLengths = false;
    std::vector<Scanline> m_scanlines; // all of the first colour from the bottom up, then all of the next
    bool m_incomplete = false;
};

} // namespace KXImageIO
