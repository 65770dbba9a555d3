#include "encoders.h"

#include "DecoderMemory.h"
#include "Handle.h"
#include "xmpPackets.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include <QCryptographicHash>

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

constexpr qsizetype largestMarker = 65533;

// What is too long for one goes on in the next of that name.
void writeMarkers(jpeg_compress_struct &jpeg, int marker, std::string_view name, const QByteArray &block)
{
    const qsizetype partSize = largestMarker - qsizetype(name.size());
    for (qsizetype i = 0; i < block.size(); i += partSize) {
        const QByteArray data = QByteArray(name.data(), qsizetype(name.size())) + block.mid(i, partSize);
        jpeg_write_marker(
            &jpeg, marker, reinterpret_cast<const JOCTET *>(data.data()), unsigned(data.size()));
    }
}

// Moves the field that takes the most room, with all its parts.
void moveLargest(Exiv2::XmpData &from, Exiv2::XmpData &to)
{
    const auto fieldOf = [](const Exiv2::Xmpdatum &datum) {
        const std::string key = datum.key();
        return key.substr(0, key.find_first_of("/["));
    };
    std::map<std::string, size_t> sizes;
    for (const Exiv2::Xmpdatum &datum : from)
        sizes[fieldOf(datum)] += datum.toString().size() + datum.key().size();
    const auto size = [](const auto &field) { return field.second; };
    const std::string largest = std::ranges::max_element(sizes, {}, size)->first;
    for (auto datum = from.begin(); datum != from.end();) {
        const bool moves = fieldOf(*datum) == largest;
        if (moves)
            to.add(*datum);
        datum = moves ? from.erase(datum) : std::next(datum);
    }
}

// Here, others hold an extension, which the first one names by its sum.
void writeXMP(jpeg_compress_struct &jpeg, QByteArray packet)
{
    using namespace std::string_view_literals;
    constexpr int xmpMarker = JPEG_APP0 + 1;
    constexpr qsizetype partSize = 65000;
    QByteArray extension, sum;
    if (packet.size() > partSize) {
        Exiv2::XmpData xmp = KXImageIO::decodeXMP(packet.toStdString());
        Exiv2::XmpData moved;
        while (packet.size() > partSize) {
            moveLargest(xmp, moved);
            extension = QByteArray::fromStdString(KXImageIO::encodeXMP(moved));
            sum = QCryptographicHash::hash(extension, QCryptographicHash::Md5).toHex().toUpper();
            xmp["Xmp.xmpNote.HasExtendedXMP"] = sum.toStdString();
            packet = QByteArray::fromStdString(KXImageIO::encodeXMP(xmp));
        }
    }
    writeMarkers(jpeg, xmpMarker, "http://ns.adobe.com/xap/1.0/\0"sv, packet);
    for (qsizetype i = 0; i < extension.size(); i += partSize) {
        writeMarkers(jpeg, xmpMarker, "http://ns.adobe.com/xmp/extension/\0"sv,
            sum + bigEndian(4, {extension.size(), i}) + extension.mid(i, partSize));
    }
}

void writeMetadata(jpeg_compress_struct &jpeg, const OutputPicture &picture)
{
    using namespace std::string_view_literals;
    writeMarkers(jpeg, JPEG_APP0 + 1, "Exif\0\0"sv, picture.exif);
    writeXMP(jpeg, picture.xmp);
    writeMarkers(jpeg, JPEG_COM, {}, picture.comment);
    if (!picture.profile.isEmpty()) {
        jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET *>(picture.profile.data()),
            unsigned(picture.profile.size()));
    }
    writeMarkers(jpeg, JPEG_APP0 + 13, "Photoshop 3.0\0"sv,
        photoshopResource(PhotoshopResource::IPTC, picture.iptc) + picture.photoshop);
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
    const QSize colorBlock =
        picture.colorBlock.value_or(quality >= qualityOfFullColor ? QSize(1, 1) : QSize(2, 2));
    jpeg.comp_info[0].h_samp_factor = colorBlock.width();
    jpeg.comp_info[0].v_samp_factor = colorBlock.height();
    // With the usual codes, a picture that had its own would grow by up to a third. They are made of the
    // whole picture, which takes five times as long.
    constexpr uint64_t roomForWhole = 512 << 20;
    const uint64_t whole = sizeof(JCOEF) * 3 * jpeg.image_width * jpeg.image_height;
    std::optional<KXImageIO::DecoderMemory> memory;
    if (picture.colorBlock && whole <= roomForWhole) {
        memory.emplace(whole, picture.stop);
        jpeg.optimize_coding = TRUE;
    }
    jpeg.density_unit = 1; // inches
    jpeg.X_density = UINT16(frame.resolution.width());
    jpeg.Y_density = UINT16(frame.resolution.height());

    jpeg_start_compress(&jpeg, TRUE);
    writeMetadata(jpeg, picture);
    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        JSAMPROW row = const_cast<JSAMPROW>(rows.pixels(y));
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    writeAll(device, picture.movie);
}
