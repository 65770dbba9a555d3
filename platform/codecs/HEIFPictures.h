#pragma once

#include "DocumentProcess.h"
#include "SystemImageSource.h"
#include "heifPages.h"

#include <string_view>

// HEIF and HEIC: the primary picture first, then the others that stand beside it. Of a sequence only the
// first. The codec has been led to write beyond its memory, so it runs in a process of its own.
class HEIFPictures : public KXImageIO::SystemImageSource {
public:
    explicit HEIFPictures(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return m_type; }
    int count() const override;
    Blocks blocks() override;
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    KXImageIO::PageSize sizeOf(int index, KXImageIO::heifPages::OfPicture kind) const;
    Picture picture(int index, KXImageIO::heifPages::OfPicture kind, const KXImageIO::ImageLoadFlags &flags,
        const std::stop_token &stop);
    std::vector<uint8_t> block(int page, const std::stop_token &stop = {});
    std::shared_ptr<const KXImageIO::ICCProfile> profile(int index, const std::stop_token &stop);

    const KXImageIO::IOStream &m_stream;
    std::string m_type;
    KXImageIO::DocumentProcess m_document;
};
