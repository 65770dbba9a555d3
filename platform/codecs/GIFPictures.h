#pragma once

#include "ByteCursor.h"
#include "SystemImageSource.h"
#include "WholeFile.h"

#include <memory>
#include <span>
#include <string_view>
#include <vector>

// GIF. Every frame of an animation holds the whole picture as it is shown.
class GIFPictures : public KXImageIO::SystemImageSource {
public:
    explicit GIFPictures(KXImageIO::IOStream &stream);

    static bool check(std::string_view header) { return header.starts_with("GIF8"); }

    std::string type() const override { return "com.compuserve.gif"; }
    int count() const override { return int(m_parts.size()); }
    Blocks blocks() override { return {{}, {}, m_xmp}; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    using Bytes = std::span<const uint8_t>;
    enum Disposal { Keep = 1, Clear = 2, Restore = 3 };

    // What a frame draws over those before it.
    struct Part {
        int disposal = Keep; // what becomes of its region after it was shown
        int hundredths = 0;
        int transparentIndex = -1;
        KXImageIO::KXRect region;
        bool isInterlaced = false;
        Bytes colors;
        int indexBits = 0;
        Bytes blocks; // from its first block of codes to the end of the file
    };

    void readParts(KXImageIO::ByteCursor file);
    void readXMP(KXImageIO::ByteCursor &file);
    void readPart(KXImageIO::ByteCursor &file, Part part);
    static std::shared_ptr<KXImageIO::Palette> paletteOf(const Part &part);
    static std::vector<uint8_t> indicesOf(const Part &part, const std::stop_token &stop);
    std::vector<uint8_t> compose(const Part &part, Bytes indices);

    KXImageIO::WholeFile m_file;
    KXImageIO::KXSize m_size;
    std::vector<Part> m_parts;
    std::vector<uint8_t> m_xmp;
    std::vector<uint8_t> m_canvas; // red, green, blue and alpha, as the frames so far have left them
    uint64_t m_pixelsOfParts = 0; // so far
};
