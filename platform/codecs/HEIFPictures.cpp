#include "HEIFPictures.h"

#include "CodedColors.h"
#include "DecoderThreads.h"
#include "Samples.h"
#include "WholeFile.h"
#include "claims.h"
#include "exifBox.h"
#include "firstOfSequence.h"

#include <algorithm>
#include <cstring>

using namespace KXImageIO;

static void require(const heif_error &error)
{
    if (error.code != heif_error_Ok)
        throw EndOfData(error.message);
}

bool HEIFPictures::check(std::string_view header)
{
    // The last two name the container and leave the codec open.
    constexpr std::string_view brands[] = {
        "heic", "heix", "heim", "heis", "hevc", "hevx", "avif", "avis", "mif1", "msf1"};
    return header.size() >= 12 && header.substr(4, 4) == "ftyp"
        && std::ranges::count(brands, header.substr(8, 4));
}

// The library ends the program when a read fails, so bytes that can't be had are zero. It fetches each tile
// of a picture when it decodes it: without them, the decoding ends soon after a load was stopped.
void HEIFPictures::read(void *data, size_t size)
{
    if (size == 0)
        return; // to nowhere
    std::memset(data, 0, size);
    if (m_stop.stop_requested())
        return;
    try {
        m_stream.read(data, size);
    } catch (const std::exception &) {
    }
}

const heif_reader HEIFPictures::reader{
    .reader_api_version = 1,
    .get_position = [](void *self) { return static_cast<HEIFPictures *>(self)->m_stream.tell(); },
    .read =
        [](void *data, size_t size, void *self) {
            static_cast<HEIFPictures *>(self)->read(data, size);
            return 0;
        },
    .seek =
        [](int64_t position, void *self) {
            static_cast<HEIFPictures *>(self)->m_stream.seek(position);
            return 0;
        },
    .wait_for_file_size =
        [](int64_t size, void *self) {
            return size <= static_cast<HEIFPictures *>(self)->m_stream.size()
                ? heif_reader_grow_status_size_reached
                : heif_reader_grow_status_size_beyond_eof;
        },
};

HEIFPictures::HEIFPictures(IOStream &stream)
    : m_stream(stream)
    , m_context(heif_context_alloc())
{
    char brand[12] = {};
    stream.read(brand, sizeof brand);
    stream.seek(0);
    const std::string_view codec(brand + 8, 2);
    m_type = codec == "he" ? "public.heic" : codec == "av" ? "public.avif" : "public.heif";

    const heif_error error = heif_context_read_from_reader(m_context.get(), &reader, this, nullptr);
    if (error.code != heif_error_Ok)
        readSequence(error);
    m_pictures.resize(heif_context_get_number_of_top_level_images(m_context.get()));
    heif_context_get_list_of_top_level_image_IDs(m_context.get(), m_pictures.data(), count());
    heif_item_id primary = 0;
    require(heif_context_get_primary_image_ID(m_context.get(), &primary));
    std::ranges::stable_partition(m_pictures, [&](heif_item_id id) { return id == primary; });
}

void HEIFPictures::readSequence(const heif_error &error)
{
    m_stream.seek(0);
    m_firstOfSequence = firstOfSequence(WholeFile(m_stream).bytes());
    if (m_firstOfSequence.empty())
        require(error);
    m_context.reset(heif_context_alloc());
    require(heif_context_read_from_memory_without_copy(
        m_context.get(), m_firstOfSequence.data(), m_firstOfSequence.size(), nullptr));
}

HEIFPictures::Image HEIFPictures::image(int index) const
{
    heif_image_handle *handle = nullptr;
    require(heif_context_get_image_handle(m_context.get(), m_pictures.at(index), &handle));
    return Image(handle);
}

static KXSize sizeOf(const heif_image_handle *image)
{
    return {heif_image_handle_get_width(image), heif_image_handle_get_height(image)};
}

// All of it is decoded, however little its crop leaves.
static KXSize storedSizeOf(const heif_image_handle *image)
{
    const KXSize shown = sizeOf(image);
    const KXSize stored{heif_image_handle_get_ispe_width(image), heif_image_handle_get_ispe_height(image)};
    return stored.area() > shown.area() ? stored : shown;
}

// Cameras store a small copy, which decodes in no time. None when it is smaller than the load needs.
HEIFPictures::Image HEIFPictures::thumbnailOf(const heif_image_handle *image, KXSize target)
{
    heif_item_id id = 0;
    heif_image_handle *handle = nullptr;
    if (heif_image_handle_get_list_of_thumbnail_IDs(image, &id, 1) != 1
        || heif_image_handle_get_thumbnail(image, id, &handle).code != heif_error_Ok)
        return nullptr;
    Image thumbnail(handle);
    const KXSize size = sizeOf(handle);
    return size.width >= target.width && size.height >= target.height ? std::move(thumbnail) : nullptr;
}

// A damaged block is no reason to show no picture.
static std::vector<uint8_t> metadata(const heif_image_handle *image, heif_item_id id)
{
    std::vector<uint8_t> block(heif_image_handle_get_metadata_size(image, id));
    const heif_error error = heif_image_handle_get_metadata(image, id, block.data());
    return error.code == heif_error_Ok ? block : std::vector<uint8_t>();
}

SystemImageSource::Blocks HEIFPictures::blocks()
{
    Blocks blocks;
    blocks.upright = true;
    const Image picture = image(0);
    std::vector<heif_item_id> ids(heif_image_handle_get_number_of_metadata_blocks(picture.get(), nullptr));
    heif_image_handle_get_list_of_metadata_block_IDs(picture.get(), nullptr, ids.data(), int(ids.size()));
    for (const heif_item_id id : ids) {
        const std::string_view type = heif_image_handle_get_metadata_type(picture.get(), id);
        const std::string_view content = heif_image_handle_get_metadata_content_type(picture.get(), id);
        if (type == "Exif") {
            const auto box = metadata(picture.get(), id);
            const auto exif = exifInBox(box);
            blocks.exif.assign(exif.begin(), exif.end());
        } else if (type == "mime" && content == "application/rdf+xml") {
            blocks.xmp = metadata(picture.get(), id);
        }
    }
    return blocks;
}

static std::shared_ptr<const ICCProfile> codedProfile(const heif_image_handle *image)
{
    heif_color_profile_nclx *found = nullptr;
    const heif_error error = heif_image_handle_get_nclx_color_profile(image, &found);
    if (error.code != heif_error_Ok)
        return nullptr;
    const Handle<heif_color_profile_nclx, heif_nclx_color_profile_free> colors(found);
    return CodedColors{colors->color_primaries, colors->transfer_characteristics}.profileUnlessSRGB();
}

static std::shared_ptr<const ICCProfile> profile(const heif_image_handle *image)
{
    const auto type = heif_image_handle_get_color_profile_type(image);
    if (type != heif_color_profile_type_rICC && type != heif_color_profile_type_prof)
        return codedProfile(image);
    auto profile = std::make_shared<ICCProfile>(heif_image_handle_get_raw_color_profile_size(image));
    require(heif_image_handle_get_raw_color_profile(image, profile->data()));
    return profile;
}

static heif_chroma chroma(const LayerFormat &format)
{
    if (format.type == BitmapType::UInt8)
        return format.alpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB;
    return format.alpha ? heif_chroma_interleaved_RRGGBBAA_LE : heif_chroma_interleaved_RRGGBB_LE;
}

// From 10 or 12 bits to the whole range of 16.
static void widen(std::span<uint16_t> samples, int bits)
{
    const uint32_t largest = (1u << bits) - 1;
    for (uint16_t &sample : samples)
        sample = (std::min<uint32_t>(sample, largest) * 65535 + largest / 2) / largest;
}

static LayerFormat formatOf(const heif_image_handle *image)
{
    LayerFormat format;
    format.colorModel = ColorModel::RGB;
    format.alpha = heif_image_handle_has_alpha_channel(image);
    format.planes = format.alpha ? 4 : 3;
    format.type =
        heif_image_handle_get_luma_bits_per_pixel(image) > 8 ? BitmapType::UInt16 : BitmapType::UInt8;
    return format;
}

static std::vector<uint8_t> packedRows(const heif_image *image, KXSize size, size_t rowBytes)
{
    int stride = 0;
    const uint8_t *rows = heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
    if (!rows || size.isEmpty())
        throw EndOfData("Damaged HEIF picture");
    std::vector<uint8_t> packed(rowBytes * size.height);
    for (int y = 0; y < size.height; ++y)
        std::memcpy(packed.data() + y * rowBytes, rows + size_t(y) * stride, rowBytes);
    return packed;
}

SystemImageSource::Picture HEIFPictures::picture(
    int index, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    m_stop = stop;
    const DecoderThreads threads;
    heif_context_set_max_decoding_threads(m_context.get(), threads.count() > 1 ? threads.count() : 0);

    const Image whole = image(index);
    const Image thumbnail = thumbnailOf(whole.get(), flags.getScaledSize(sizeOf(whole.get())));
    const heif_image_handle *handle = thumbnail ? thumbnail.get() : whole.get();
    Picture picture{.fullSize = sizeOf(whole.get()), .size = sizeOf(handle), .format = formatOf(handle)};
    picture.format.profile = profile(whole.get());
    if (flags.headerOnly)
        return picture;
    const bool deep = picture.format.type == BitmapType::UInt16;
    const size_t pixelBytes = picture.format.planes * (deep ? 2 : 1);

    const KXSize stored = storedSizeOf(handle);
    checkPixels(m_stream, uint64_t(stored.width), uint64_t(stored.height));
    // A grid of tiles tells its size once more, and only the library sees that. Some writers round it up.
    constexpr int harmlessSide = 4096;
    constexpr int largestTile = 1024;
    constexpr int librarysLimit = 32768;
    const int side = std::clamp(std::max(stored.width, stored.height), harmlessSide, librarysLimit);
    heif_context_set_maximum_image_size_limit(m_context.get(), side + largestTile);
    // The library's pixels and ours.
    holdMemory(uint64_t(stored.area()) * pixelBytes * 2, stop);
    heif_image *decoded = nullptr;
    require(heif_decode_image(handle, &decoded, heif_colorspace_RGB, chroma(picture.format), nullptr));
    const Handle<heif_image, heif_image_release> image(decoded);
    picture.size = {heif_image_get_width(decoded, heif_channel_interleaved),
        heif_image_get_height(decoded, heif_channel_interleaved)};
    picture.pixels = packedRows(decoded, picture.size, picture.size.width * pixelBytes);

    const std::span bytes(picture.pixels);
    const std::span samples(reinterpret_cast<uint16_t *>(bytes.data()), deep ? bytes.size() / 2 : 0);
    widen(samples, heif_image_get_bits_per_pixel_range(decoded, heif_channel_interleaved));
    if (picture.format.alpha && heif_image_handle_is_premultiplied_alpha(handle))
        deep ? makeAlphaStraight(samples.data(), samples.size() / 4, 4)
             : makeAlphaStraight(bytes.data(), bytes.size() / 4, 4);
    return picture;
}
