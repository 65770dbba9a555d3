#pragma once

#include "BitmapImageSource.h"
#include "WholeFile.h"

#include <string_view>
#include <unordered_map>

namespace KXImageIO {

struct Probe;

// X pixmaps: C source with strings for the size, the colours and the rows, whose characters name the colours.
class XPMImageSource : public BitmapImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    std::string_view readString();
    void readColor();
    // Of the first colour for a key that was never defined.
    size_t indexOf(std::string_view key) const;

    std::optional<WholeFile> m_source;
    std::string_view m_rest; // what is still to be read of it
    int m_width = 0;
    int m_height = 0;
    size_t m_keyLength = 0;
    std::shared_ptr<Palette> m_colors = std::make_shared<Palette>();
    std::unordered_map<std::string_view, size_t> m_indices; // of the colours by key
    bool m_indexed = false;
};

} // namespace KXImageIO
