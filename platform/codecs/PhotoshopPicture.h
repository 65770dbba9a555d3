#pragma once

#include "IOStream.h"
#include "SystemImageSource.h"

#include <string_view>

// The flat picture that Photoshop keeps beside the layers of a document. The user may do without one: then it
// is the document's small preview.
class PhotoshopPicture : public KXImageIO::SystemImageSource {
public:
    explicit PhotoshopPicture(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return "com.adobe.photoshop-image"; }
    int count() const override { return 1; }
    Blocks blocks() override { return m_blocks; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    using Bytes = std::vector<uint8_t>;

    void readHeader();
    int64_t endOfPart(bool isLong = false);
    Bytes bytesUpTo(int64_t end);
    void readPalette(const Bytes &colors);
    void clearColor(size_t index);
    void readResources(int64_t end);
    void readResource(int kind, const Bytes &data);
    void readLayers(int64_t end);
    KXImageIO::LayerFormat colorFormat() const;
    Picture preview() const;

    KXImageIO::IOStream &m_stream;
    bool m_large = false; // documents above 30,000 pixels have longer lengths
    int m_channels = 0;
    int m_depth = 0; // bits a sample
    int m_mode = 0;
    KXImageIO::KXSize m_size;
    bool m_transparent = false; // the first channel after the colours is the picture's alpha
    KXImageIO::LayerFormat m_format;
    Blocks m_blocks;
    Bytes m_preview; // a JPEG
    int64_t m_startOfPixels = 0; // from the kind of compression on
};
