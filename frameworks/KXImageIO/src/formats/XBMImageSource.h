#pragma once

#include "BitmapImageSource.h"
#include "ByteCursor.h"
#include "WholeFile.h"

namespace KXImageIO {

struct Probe;

// X bitmaps: C source with the size in two definitions and the bits in an array of numbers.
class XBMImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void readDefinition(const std::string &line);

    int m_width = 0;
    int m_height = 0;
    int m_bitsPerNumber = 0; // 8, or 16 in files of X10
    std::optional<WholeFile> m_source;
    ByteCursor m_numbers{{}};
};

} // namespace KXImageIO
