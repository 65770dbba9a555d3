#include "encoders.h"

#include "DecoderMemory.h"
#include "DecoderThreads.h"
#include "Handle.h"

#include <algorithm>
#include <bit>
#include <new>
#include <vector>

#include <openjpeg.h>

#include <QIODevice>

namespace {

using OpenJPEGImage = KXImageIO::Handle<opj_image_t, opj_image_destroy>;

QByteArray jp2Box(const char *type, const QByteArray &content)
{
    return bigEndian(4, {8 + content.size()}) + type + content;
}

// The library's own container has no place for metadata, resolution, or alpha beside a profile.
QByteArray boxesBeforePixels(const OutputPicture &picture, int planes)
{
    constexpr int eightBits = 7;
    constexpr int wavelets = 7;
    constexpr int sRGB = 16;
    const OutputPicture::Frame &frame = picture.frames.front();

    QByteArray header = jp2Box("ihdr",
        bigEndian(4, {frame.size.height(), frame.size.width()}) + bigEndian(2, {planes})
            + bigEndian(1, {eightBits, wavelets, 0, 0}));
    header += jp2Box("colr",
        picture.profile.isEmpty() ? bigEndian(1, {1, 0, 0}) + bigEndian(4, {sRGB})
                                  : bigEndian(1, {2, 0, 0}) + picture.profile);
    if (picture.hasAlpha) // each channel, whether it is alpha, and its colour
        header += jp2Box("cdef", bigEndian(2, {4, 0, 0, 1, 1, 0, 2, 2, 0, 3, 3, 1, 0}));
    // Dots a metre: those of an inch, by 254, times ten to the fourth.
    header += jp2Box("res ",
        jp2Box("resc",
            bigEndian(2, {frame.resolution.height(), 254, frame.resolution.width(), 254})
                + bigEndian(1, {4, 4})));

    const auto metadata = [](const char *identifier, const QByteArray &block) {
        return block.isEmpty() ? block : jp2Box("uuid", identifier + block);
    };
    return jp2Box("jP  ", "\r\n\x87\n") + jp2Box("ftyp", "jp2 " + bigEndian(4, {0}) + "jp2 ")
        + jp2Box("jp2h", header) + metadata("JpgTiffExif->JP2", picture.exif)
        + metadata("\x33\xC7\xA4\xD2\xB8\x1D\x47\x23\xA0\xBA\xF1\xA3\xE0\x97\xAD\x38", picture.iptc)
        + metadata("\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC", picture.xmp);
}

OpenJPEGImage componentsOf(const OutputPicture::Frame &frame, int planes)
{
    opj_image_cmptparm_t component{};
    component.dx = component.dy = 1;
    component.w = frame.size.width();
    component.h = frame.size.height();
    component.prec = 8;
    OpenJPEGImage image(opj_image_create(planes, std::vector(planes, component).data(), OPJ_CLRSPC_SRGB));
    if (!image)
        throw std::bad_alloc();
    image->x1 = component.w;
    image->y1 = component.h;

    FrameRows rows(frame);
    for (size_t y = 0; y < component.h; ++y) {
        const uint8_t *const pixels = rows.pixels(int(y));
        for (int plane = 0; plane < planes; ++plane) {
            for (size_t x = 0; x < component.w; ++x)
                image->comps[plane].data[y * component.w + x] = pixels[4 * x + plane];
        }
    }
    return image;
}

opj_cparameters_t codingFor(QSize size, double quality)
{
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.numresolution =
        std::min<int>(6, std::bit_width(unsigned(std::min(size.width(), size.height()))));
    parameters.tcp_numlayers = 1;
    parameters.tcp_mct = 1;
    if (quality < 1) {
        parameters.irreversible = 1;
        parameters.cp_fixed_quality = 1;
        parameters.tcp_distoratio[0] = float(26 + 22 * quality); // decibels of signal over noise
    } else {
        parameters.cp_disto_alloc = 1;
    }
    return parameters;
}

} // namespace

void encodeJPEG2000(const OutputPicture &picture, const EncoderOptions &options, QIODevice &device)
{
    const OutputPicture::Frame &frame = picture.frames.front();
    const int planes = picture.hasAlpha ? 4 : 3;
    // The samples, and about twice as much for coding them.
    const KXImageIO::DecoderMemory memory(
        uint64_t(frame.size.width()) * frame.size.height() * planes * sizeof(OPJ_INT32) * 3, picture.stop);
    const OpenJPEGImage image = componentsOf(frame, planes);
    writeAll(device, boxesBeforePixels(picture, planes));
    const qint64 start = device.pos();
    writeAll(device, jp2Box("jp2c", {}));

    CallbackOutput output(device);
    const KXImageIO::Handle<opj_stream_t, opj_stream_destroy> stream(opj_stream_default_create(OPJ_FALSE));
    const KXImageIO::Handle<opj_codec_t, opj_destroy_codec> codec(opj_create_compress(OPJ_CODEC_J2K));
    opj_cparameters_t parameters = codingFor(frame.size, options.quality);
    output.check(stream && codec && opj_setup_encoder(codec.get(), &parameters, image.get()));
    if (const KXImageIO::DecoderThreads threads; threads.count() > 1)
        opj_codec_set_threads(codec.get(), threads.count());
    opj_stream_set_user_data(stream.get(), &output, nullptr);
    opj_stream_set_write_function(stream.get(), [](void *data, OPJ_SIZE_T size, void *output) {
        return static_cast<CallbackOutput *>(output)->write(data, size) ? size : OPJ_SIZE_T(-1);
    });
    output.check(opj_start_compress(codec.get(), image.get(), stream.get())
        && opj_encode(codec.get(), stream.get()) && opj_end_compress(codec.get(), stream.get()));
    writeAt(device, start, bigEndian(4, {checkedLength(device.pos() - start)}));
}
