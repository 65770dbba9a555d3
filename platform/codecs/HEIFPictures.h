#pragma once

#include "Handle.h"
#include "IOStream.h"
#include "SystemImageSource.h"

#include <libheif/heif.h>
#include <string_view>
#include <vector>

// HEIF and HEIC: the primary picture first, then the others that stand beside it. Of a sequence only the
// first.
class HEIFPictures : public KXImageIO::SystemImageSource {
public:
    explicit HEIFPictures(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return m_type; }
    int count() const override { return int(m_pictures.size()); }
    Blocks blocks() override;
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    using Image = KXImageIO::Handle<heif_image_handle, heif_image_handle_release>;

    static const heif_reader reader;

    void read(void *data, size_t size);
    // Throws the error when the file is none.
    void readSequence(const heif_error &error);
    Image image(int index) const;
    static Image thumbnailOf(const heif_image_handle *image, KXImageIO::KXSize target);

    KXImageIO::IOStream &m_stream;
    std::vector<uint8_t> m_firstOfSequence;
    std::stop_token m_stop;
    KXImageIO::Handle<heif_context, heif_context_free> m_context;
    std::string m_type;
    std::vector<heif_item_id> m_pictures;
};
