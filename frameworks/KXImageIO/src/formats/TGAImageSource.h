#pragma once

#include "BitmapImageSource.h"

namespace KXImageIO {

struct Probe;

// Truevision pictures. A file may hold several, one after another.
class TGAImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void startPicture();
    std::shared_ptr<Palette> readPalette(int first, int length, int entryBits);
    void loadPicture();
    bool hasAlphaInRuns(std::span<const uint8_t> data) const;
    void writePixels(Row row);
    bool anotherFollows();

    int m_width = 0;
    int m_height = 0;
    size_t m_pixelBytes = 0;
    bool m_runLengths = false;
    bool m_rightToLeft = false;
    bool m_isOpaque = false; // whatever the fourth byte of its pixels says
    RowOrder m_order = RowOrder::BottomUp;
    LayerFormat m_format;
    std::vector<uint8_t> m_colors; // a row of 15-bit pixels as bytes
};

} // namespace KXImageIO
