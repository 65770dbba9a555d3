// Decodes HEIF pictures for DocumentProcess: the primary one first, then the others that stand beside it. Of
// a sequence only the first.

#include "serveDocuments.h"

#include "Handle.h"
#include "Samples.h"
#include "heifPages.h"
#include "plainHEIF.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string_view>

#include <dlfcn.h>
#include <libheif/heif.h>
#include <malloc.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/stat.h>

using namespace KXImageIO;

// The codec would wait for ever for a thread that has found no memory. So it gets this function, not the
// system's.
extern "C" int pthread_create(
    pthread_t *thread, const pthread_attr_t *attributes, void *(*run)(void *), void *data)
{
    static const auto create =
        reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    if (create(thread, attributes, run, data) != 0)
        std::abort();
    return 0;
}

namespace {

using Block = std::vector<uint8_t>;
using Image = Handle<heif_image_handle, heif_image_handle_release>;

void require(const heif_error &error)
{
    if (error.code != heif_error_Ok)
        throw std::runtime_error(error.message);
}

class HEIF : public Document {
public:
    // The bytes must outlive it.
    explicit HEIF(std::span<const uint8_t> file);

    std::vector<PageSize> pages() override;
    void draw(int page, PageSize size, uint8_t *pixels) override;

private:
    void open(std::span<const uint8_t> file);
    Image image(int page) const;
    Block block(int page) const;
    void drawMirrored(int page, PageSize size, uint8_t *pixels) const;

    const std::span<const uint8_t> m_file;
    Block m_plain; // in place of the file, where the codec refuses that
    Handle<heif_context, heif_context_free> m_context;
    std::vector<heif_item_id> m_pictures;
};

HEIF::HEIF(std::span<const uint8_t> file)
    : m_file(file)
{
    try {
        open(file);
    } catch (const std::exception &) {
        m_plain = plainHEIF(file);
        if (m_plain.empty())
            throw;
        open(m_plain);
    }
}

void HEIF::open(std::span<const uint8_t> file)
{
    m_context.reset(heif_context_alloc());
    require(heif_context_read_from_memory_without_copy(m_context.get(), file.data(), file.size(), nullptr));
    m_pictures.resize(size_t(heif_context_get_number_of_top_level_images(m_context.get())));
    heif_context_get_list_of_top_level_image_IDs(m_context.get(), m_pictures.data(), int(m_pictures.size()));
    heif_item_id primary = 0;
    require(heif_context_get_primary_image_ID(m_context.get(), &primary));
    std::ranges::stable_partition(m_pictures, [&](heif_item_id id) { return id == primary; });
}

// Of any page that belongs to a picture. Cameras store a small copy as well, which decodes in no time. None
// where there is no such thing.
Image HEIF::image(int page) const
{
    const int place = page - heifPages::FirstPicture;
    heif_image_handle *handle = nullptr;
    heif_context_get_image_handle(m_context.get(), m_pictures.at(size_t(place / heifPages::Count)), &handle);
    Image whole(handle);
    if (!whole || place % heifPages::Count != heifPages::SmallCopy)
        return whole;
    heif_item_id id = 0;
    handle = nullptr;
    if (heif_image_handle_get_list_of_thumbnail_IDs(whole.get(), &id, 1) == 1)
        heif_image_handle_get_thumbnail(whole.get(), id, &handle);
    return Image(handle);
}

Block metadata(const heif_image_handle *image, heifPages::OfFile kind)
{
    std::vector<heif_item_id> ids(size_t(heif_image_handle_get_number_of_metadata_blocks(image, nullptr)));
    heif_image_handle_get_list_of_metadata_block_IDs(image, nullptr, ids.data(), int(ids.size()));
    Block block;
    for (const heif_item_id id : ids) {
        const std::string_view type = heif_image_handle_get_metadata_type(image, id);
        const std::string_view content = heif_image_handle_get_metadata_content_type(image, id);
        if (kind == heifPages::Exif ? type != "Exif" : type != "mime" || content != "application/rdf+xml")
            continue;
        block.resize(heif_image_handle_get_metadata_size(image, id));
        if (heif_image_handle_get_metadata(image, id, block.data()).code != heif_error_Ok)
            block.clear(); // which is no reason to show no picture
    }
    return block;
}

Block profile(const heif_image_handle *image)
{
    if (const size_t size = heif_image_handle_get_raw_color_profile_size(image)) {
        Block profile(size);
        require(heif_image_handle_get_raw_color_profile(image, profile.data()));
        return profile;
    }
    heif_color_profile_nclx *found = nullptr;
    if (heif_image_handle_get_nclx_color_profile(image, &found).code != heif_error_Ok)
        return {};
    const Handle<heif_color_profile_nclx, heif_nclx_color_profile_free> colors(found);
    const int primaries = colors->color_primaries;
    const int transfer = colors->transfer_characteristics;
    return {uint8_t(primaries >> 8), uint8_t(primaries), uint8_t(transfer >> 8), uint8_t(transfer)};
}

Block HEIF::block(int page) const
{
    if (page < heifPages::FirstPicture)
        return metadata(image(heifPages::pageOf(0, heifPages::Whole)).get(), heifPages::OfFile(page));
    return profile(image(page).get());
}

bool isBlock(int page)
{
    return page < heifPages::FirstPicture
        || (page - heifPages::FirstPicture) % heifPages::Count == heifPages::Profile;
}

std::vector<PageSize> HEIF::pages()
{
    std::vector<PageSize> pages(size_t(heifPages::pageOf(int(m_pictures.size()), heifPages::Profile)));
    for (int page = 0; page < int(pages.size()); ++page) {
        PageSize &size = pages[size_t(page)];
        if (isBlock(page)) {
            size = {{int(block(page).size()), 1}, 1};
        } else if (const Image found = image(page)) {
            const heif_image_handle *const image = found.get();
            const int planes = heif_image_handle_has_alpha_channel(image) ? 4 : 3;
            const int sampleBytes = heif_image_handle_get_luma_bits_per_pixel(image) > 8 ? 2 : 1;
            size = {{heif_image_handle_get_width(image), heif_image_handle_get_height(image)},
                planes * sampleBytes};
        }
    }
    return pages;
}

heif_chroma chroma(int pixelBytes)
{
    switch (pixelBytes) {
    case 3:
        return heif_chroma_interleaved_RGB;
    case 4:
        return heif_chroma_interleaved_RGBA;
    case 6:
        return heif_chroma_interleaved_RRGGBB_LE;
    default:
        return heif_chroma_interleaved_RRGGBBAA_LE;
    }
}

// From 10 or 12 bits to the whole range of 16.
void widen(std::span<uint16_t> samples, int bits)
{
    const uint32_t largest = (1u << bits) - 1;
    for (uint16_t &sample : samples)
        sample = uint16_t((std::min<uint32_t>(sample, largest) * 65535 + largest / 2) / largest);
}

void HEIF::draw(int page, PageSize size, uint8_t *pixels)
{
    if (isBlock(page)) {
        const Block bytes = block(page);
        std::copy_n(bytes.begin(), std::min(bytes.size(), size_t(size.width)), pixels);
        return;
    }
    heif_context_set_max_decoding_threads(m_context.get(), threads > 1 ? threads : 0);
    const Image image = this->image(page);
    heif_image *found = nullptr;
    const heif_error error =
        heif_decode_image(image.get(), &found, heif_colorspace_RGB, chroma(size.pixelBytes), nullptr);
    const bool isDeep = size.pixelBytes > 4;
    if (isDeep && error.code == heif_error_Unsupported_feature)
        return drawMirrored(page, size, pixels);
    require(error);
    const Handle<heif_image, heif_image_release> decoded(found);

    constexpr heif_channel channel = heif_channel_interleaved;
    int stride = 0;
    const uint8_t *const rows = heif_image_get_plane_readonly(found, channel, &stride);
    if (heif_image_get_width(found, channel) < size.width
        || heif_image_get_height(found, channel) < size.height)
        throw std::runtime_error("The picture is smaller than it claims");
    const size_t rowBytes = size_t(size.width) * size_t(size.pixelBytes);
    for (int y = 0; y < size.height; ++y)
        std::memcpy(pixels + size_t(y) * rowBytes, rows + size_t(y) * size_t(stride), rowBytes);

    const auto area = size_t(size.area());
    auto *const samples = reinterpret_cast<uint16_t *>(pixels);
    if (isDeep)
        widen({samples, area * size_t(size.pixelBytes) / 2},
            heif_image_get_bits_per_pixel_range(found, channel));
    if (size.pixelBytes % 4 == 0 && heif_image_handle_is_premultiplied_alpha(image.get()))
        isDeep ? makeAlphaStraight(samples, area, 4) : makeAlphaStraight(pixels, area, 4);
}

// Items of so many bytes, the last one first.
void reverse(std::span<uint8_t> items, size_t itemBytes)
{
    for (size_t left = 0, right = items.size() - itemBytes; left < right;
         left += itemBytes, right -= itemBytes)
        std::swap_ranges(&items[left], &items[left] + itemBytes, &items[right]);
}

// The codec mirrors nothing of more than 8 bits, so it must not see that this was asked for.
void HEIF::drawMirrored(int page, PageSize size, uint8_t *pixels) const
{
    Block file(m_file.begin(), m_file.end());
    const auto box = std::ranges::search(file, std::string_view("imir"));
    if (box.empty() || box.end() == file.end())
        throw std::runtime_error("The codec lacks what the picture needs");
    std::ranges::copy(std::string_view("free"), box.begin());
    HEIF(file).draw(page, size, pixels);

    const auto pixelBytes = size_t(size.pixelBytes);
    const size_t rowBytes = size_t(size.width) * pixelBytes;
    const std::span all(pixels, size_t(size.height) * rowBytes);
    const bool isLeftRight = *box.end() & 1;
    if (!isLeftRight)
        return reverse(all, rowBytes);
    for (size_t row = 0; row < all.size(); row += rowBytes)
        reverse(all.subspan(row, rowBytes), pixelBytes);
}

// Only what the codec looks at is read from the disk. Some mounted folders refuse to share it.
struct MappedFile {
    explicit MappedFile(int file)
    {
        struct stat status { };
        fstat(file, &status);
        void *const mapped = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
        if (mapped == MAP_FAILED)
            throw std::runtime_error("The picture can't be read");
        bytes = {static_cast<const uint8_t *>(mapped), size_t(status.st_size)};
    }
    ~MappedFile() { munmap(const_cast<uint8_t *>(bytes.data()), bytes.size()); }
    MappedFile(const MappedFile &) = delete;
    MappedFile &operator=(const MappedFile &) = delete;

    std::span<const uint8_t> bytes;
};

class HEIFFile : private MappedFile, public HEIF {
public:
    explicit HEIFFile(int file)
        : MappedFile(file)
        , HEIF(bytes)
    {
    }
};

} // namespace

int main()
{
    // Each tile takes the memory of the one before, not new one from the system.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_TOP_PAD, 4 << 20);
    // The whole stack of a thread counts as memory, however little of it is used.
    constexpr size_t stackBytes = 1 << 20;
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stackBytes);
    pthread_setattr_default_np(&attributes);
    pthread_attr_destroy(&attributes);
    serveDocuments([](int file) -> std::unique_ptr<Document> { return std::make_unique<HEIFFile>(file); });
}
