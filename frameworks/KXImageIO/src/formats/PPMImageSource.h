#pragma once

#include "BitmapImageSource.h"
#include "ByteCursor.h"
#include "WholeFile.h"

namespace KXImageIO {

struct Probe;

// The portable bitmaps: "P1" to "P3" as text, "P4" to "P6" in binary, "P7" with named fields (PAM). Of our
// own are "P7" to "P9" with plain numbers (grey), "PA" (with a fourth number, the planes) and "PX" (with a
// colour table).
class PPMImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void readNumbers(ByteCursor &header);
    void readNamedFields(ByteCursor &header);
    void readPalette();
    LayerFormat layerFormat() const;

    bool isText() const { return m_kind >= '1' && m_kind <= '3'; }
    bool isBitmap() const { return m_kind == '1' || m_kind == '4'; }
    size_t samplesPerRow() const { return size_t(m_width) * size_t(m_planes); }

    template <typename Sample> Sample scaled(int value) const;
    template <typename Sample> void loadText();
    int readSample();
    void loadBits();
    void loadBytes();
    void loadWords();

    char m_kind = 0;
    int m_width = 0;
    int m_height = 0;
    int m_planes = 1;
    int m_maximum = 1;
    int m_transparentIndex = -1;
    std::shared_ptr<Palette> m_palette;
    std::optional<WholeFile> m_text; // whose samples are text as well
    ByteCursor m_samples{{}}; // what follows its header
};

} // namespace KXImageIO
