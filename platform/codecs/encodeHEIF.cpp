/*
 * Writes the first frame as a HEIF picture, compressed as HEVC by libheif. The pixels and the
 * colour profile go into a libheif image, which is encoded into a context; Exif and XMP are then
 * tied to the encoded picture. The context reaches the device only at the end, so a failure in
 * encoding leaves the device untouched.
 */
#include "encoders.h"

#include "DecoderMemory.h"
#include "Handle.h"

#include <cmath>
#include <cstring>
#include <stdexcept>

#include <libheif/heif.h>

namespace {

using HEIFImage = KXImageIO::Handle<heif_image, heif_image_release>;

void checkHEIF(const heif_error &error)
{
    if (error.code != heif_error_Ok)
        throw std::runtime_error(error.message);
}

HEIFImage heifImageOf(const OutputPicture &picture)
{
    const OutputPicture::Frame &frame = picture.frames.front();
    const int width = frame.size.width();
    const int height = frame.size.height();
    heif_image *made = nullptr;
    checkHEIF(heif_image_create(width, height, heif_colorspace_RGB,
        picture.hasAlpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, &made));
    // Owned from here on, so that the image is freed if a later step throws.
    HEIFImage image(made);
    checkHEIF(heif_image_add_plane(made, heif_channel_interleaved, width, height, 8));
    if (!picture.profile.isEmpty())
        checkHEIF(
            heif_image_set_raw_color_profile(made, "prof", picture.profile.data(), picture.profile.size()));

    int stride = 0;
    uint8_t *const pixels = heif_image_get_plane(made, heif_channel_interleaved, &stride);
    FrameRows rows(frame);
    for (int y = 0; y < height; ++y) {
        const QByteArray row = rows.packed(y, picture.hasAlpha);
        // libheif chooses the stride, which may be longer than the row, so rows are copied one by
        // one.
        std::memcpy(pixels + size_t(y) * stride, row.data(), row.size());
    }
    return image;
}

void addHEIFPicture(heif_context *context, const OutputPicture &picture, double quality)
{
    heif_encoder *found = nullptr;
    checkHEIF(heif_context_get_encoder_for_format(context, heif_compression_HEVC, &found));
    const KXImageIO::Handle<heif_encoder, heif_encoder_release> encoder(found);
    // Its scale is steeper than JPEG's: 60 looks like 80 there.
    checkHEIF(heif_encoder_set_lossy_quality(found, int(std::lround(75 * quality))));
    // The result isn't checked, since an encoder without this parameter can still do its work.
    heif_encoder_set_parameter_string(found, "preset", "fast"); // where the encoder has any

    const KXImageIO::Handle<heif_encoding_options, heif_encoding_options_free> options(
        heif_encoding_options_alloc());
    // libheif numbers orientations from 1 to 8 as Exif does, so a cast is enough.
    options->image_orientation = heif_orientation(picture.frames.front().orientation);
    heif_image_handle *coded = nullptr;
    // The temporary image lives until this statement ends, and its pixels are freed before the
    // metadata is added.
    checkHEIF(heif_context_encode_image(context, heifImageOf(picture).get(), found, options.get(), &coded));
    const KXImageIO::Handle<heif_image_handle, heif_image_handle_release> handle(coded);
    if (!picture.exif.isEmpty())
        checkHEIF(
            heif_context_add_exif_metadata(context, coded, picture.exif.data(), int(picture.exif.size())));
    if (!picture.xmp.isEmpty())
        checkHEIF(heif_context_add_XMP_metadata(context, coded, picture.xmp.data(), int(picture.xmp.size())));
}

} // namespace

bool canEncodeHEIF()
{
    // Depends on the encoders that libheif finds at run time, so the answer may differ between
    // systems.
    return heif_have_encoder_for_format(heif_compression_HEVC);
}

void encodeHEIF(const OutputPicture &picture, const EncoderOptions &options, QIODevice &device)
{
    constexpr uint64_t bytesPerPixel = 24; // with all that the encoder keeps
    const QSize size = picture.frames.front().size;
    // At 24 bytes a pixel, 4,000 by 3,000 pixels count as 288,000,000 bytes.
    const KXImageIO::DecoderMemory memory(bytesPerPixel * size.width() * size.height(), picture.stop);
    const KXImageIO::Handle<heif_context, heif_context_free> context(heif_context_alloc());
    addHEIFPicture(context.get(), picture, options.quality);

    CallbackOutput output(device);
    // The 1 is the version of libheif's writer structure. The lambda captures nothing, as a C
    // callback must, and gets the output through the last pointer.
    heif_writer writer{1, [](heif_context *, const void *data, size_t size, void *output) {
                           static_cast<CallbackOutput *>(output)->write(data, size);
                           return heif_error{heif_error_Ok, heif_suberror_Unspecified, ""};
                       }};
    output.check(heif_context_write(context.get(), &writer, &output).code == heif_error_Ok);
}
