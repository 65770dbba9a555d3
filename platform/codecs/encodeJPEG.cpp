#include "encoders.h"

#include "Handle.h"
#include "text.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>
#include <string_view>
#include <vector>

#include <jpeglib.h>

namespace {

// From here on, colour keeps as much detail as brightness.
constexpr int qualityOfFullColor = 90;

struct JPEGDestination : jpeg_destination_mgr {
    explicit JPEGDestination(QIODevice &device)
        : jpeg_destination_mgr{}
        , device(device)
    {
        init_destination = [](j_compress_ptr jpeg) { of(jpeg).hand(0); };
        empty_output_buffer = [](j_compress_ptr jpeg) -> boolean {
            of(jpeg).hand(of(jpeg).buffer.size());
            return TRUE;
        };
        term_destination = [](j_compress_ptr jpeg) {
            of(jpeg).hand(of(jpeg).buffer.size() - jpeg->dest->free_in_buffer);
        };
    }

    static JPEGDestination &of(j_compress_ptr jpeg) { return *static_cast<JPEGDestination *>(jpeg->dest); }

    void hand(size_t count)
    {
        writeAll(device, QByteArrayView(buffer.data(), qsizetype(count)));
        next_output_byte = buffer.data();
        free_in_buffer = buffer.size();
    }

    QIODevice &device;
    std::vector<JOCTET> buffer = std::vector<JOCTET>(64 * 1024);
};

[[noreturn]] void throwJPEGError(j_common_ptr jpeg)
{
    char message[JMSG_LENGTH_MAX];
    jpeg->err->format_message(jpeg, message);
    throw std::runtime_error(message);
}

void writeMarkers(jpeg_compress_struct &jpeg, const OutputPicture &picture)
{
    using namespace std::string_view_literals;
    const auto write = [&](int marker, std::string_view name, const QByteArray &block) {
        if (block.isEmpty())
            return;
        const QByteArray data = QByteArray(name.data(), qsizetype(name.size())) + block;
        if (data.size() > 65533)
            throw std::runtime_error(text("The metadata is too long for this format").toStdString());
        jpeg_write_marker(
            &jpeg, marker, reinterpret_cast<const JOCTET *>(data.data()), unsigned(data.size()));
    };
    write(JPEG_APP0 + 1, "Exif\0\0"sv, picture.exif);
    write(JPEG_APP0 + 1, "http://ns.adobe.com/xap/1.0/\0"sv, picture.xmp);
    if (!picture.profile.isEmpty()) {
        jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET *>(picture.profile.data()),
            unsigned(picture.profile.size()));
    }
    write(JPEG_APP0 + 13, "Photoshop 3.0\0"sv, photoshopResource(PhotoshopResource::IPTC, picture.iptc));
}

} // namespace

void encodeJPEG(const OutputPicture &picture, const EncoderOptions &options, QIODevice &device)
{
    const OutputPicture::Frame &frame = picture.frames.front();
    jpeg_error_mgr errors;
    jpeg_compress_struct jpeg{};
    jpeg.err = jpeg_std_error(&errors);
    errors.error_exit = throwJPEGError;
    jpeg_create_compress(&jpeg);
    const KXImageIO::Handle<jpeg_compress_struct, jpeg_destroy_compress> owner(&jpeg);
    JPEGDestination destination(device);
    jpeg.dest = &destination;

    jpeg.image_width = JDIMENSION(frame.size.width());
    jpeg.image_height = JDIMENSION(frame.size.height());
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_RGBX;
    jpeg_set_defaults(&jpeg);
    const int quality = int(std::lround(100 * options.quality));
    jpeg_set_quality(&jpeg, quality, TRUE);
    if (quality >= qualityOfFullColor)
        jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
    jpeg.density_unit = 1; // inches
    jpeg.X_density = UINT16(frame.resolution.width());
    jpeg.Y_density = UINT16(frame.resolution.height());

    jpeg_start_compress(&jpeg, TRUE);
    writeMarkers(jpeg, picture);
    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        JSAMPROW row = const_cast<JSAMPROW>(rows.pixels(y));
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
}
