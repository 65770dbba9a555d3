#pragma once

#include "ByteCursor.h"
#include "SystemImageSource.h"
#include "WholeFile.h"

#include <array>
#include <string_view>

// The flat picture that Photoshop keeps beside the layers of a document.
class PhotoshopPicture : public KXImageIO::SystemImageSource {
public:
    explicit PhotoshopPicture(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return "com.adobe.photoshop-image"; }
    int count() const override { return 1; }
    Blocks blocks() override { return m_blocks; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    using Bytes = std::span<const uint8_t>;

    void readHeader(KXImageIO::ByteCursor &file);
    void readPalette(Bytes colors);
    void clearColor(size_t index);
    void readResources(KXImageIO::ByteCursor resources);
    void readLayers(KXImageIO::ByteCursor layers);
    KXImageIO::LayerFormat colorFormat() const;

    KXImageIO::WholeFile m_file;
    bool m_large = false; // documents above 30,000 pixels have longer lengths
    int m_channels = 0;
    int m_depth = 0; // bits a sample
    int m_mode = 0;
    KXImageIO::KXSize m_size;
    bool m_transparent = false; // the first channel after the colours is the picture's alpha
    KXImageIO::LayerFormat m_format;
    Blocks m_blocks;
    Bytes m_pixels; // from the kind of compression on
};
