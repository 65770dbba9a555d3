#include "HEIFPictures.h"

#include "CodedColors.h"
#include "FileDescriptor.h"
#include "WholeFile.h"
#include "claims.h"
#include "exifBox.h"

#include <algorithm>

#include <fcntl.h>

using namespace KXImageIO;

bool HEIFPictures::check(std::string_view header)
{
    // The last two name the container and leave the codec open.
    constexpr std::string_view brands[] = {
        "heic", "heix", "heim", "heis", "hevc", "hevx", "avif", "avis", "mif1", "msf1"};
    return header.size() >= 12 && header.substr(4, 4) == "ftyp"
        && std::ranges::count(brands, header.substr(8, 4));
}

static std::string typeOf(IOStream &stream)
{
    char brand[12] = {};
    stream.read(brand, sizeof brand);
    const std::string_view codec(brand + 8, 2);
    return codec == "he" ? "public.heic" : codec == "av" ? "public.avif" : "public.heif";
}

static DocumentProcess decode(IOStream &stream)
{
    constexpr DocumentBounds bounds{
        .leastBytes = 64 << 20, .largestFile = 4 << 20, .usualShare = 1, .heldShare = 4};
    stream.seek(0);
    const std::string path = stream.openPath();
    if (path.empty())
        return {"vosk-heif", SharedMemory(WholeFile(stream).bytes()).descriptor(), {}, bounds};
    return {"vosk-heif", FileDescriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC)), {}, bounds};
}

HEIFPictures::HEIFPictures(IOStream &stream)
    : m_stream(stream)
    , m_type(typeOf(stream))
    , m_document(decode(stream))
{
}

int HEIFPictures::count() const
{
    return (int(m_document.pages().size()) - heifPages::FirstPicture) / heifPages::Count;
}

std::vector<uint8_t> HEIFPictures::block(int page, const std::stop_token &stop)
{
    constexpr int64_t largestBlock = 64 << 20;
    const KXSize size = m_document.pages().at(size_t(page));
    if (size.isEmpty() || size.area() > largestBlock)
        return {};
    const auto memory = m_document.draw(page, size, stop);
    return {memory->room().begin(), memory->room().end()};
}

SystemImageSource::Blocks HEIFPictures::blocks()
{
    const std::vector<uint8_t> box = block(heifPages::Exif);
    const auto exif = exifInBox(box);
    return {{exif.begin(), exif.end()}, {}, block(heifPages::XMP), true};
}

std::shared_ptr<const ICCProfile> HEIFPictures::profile(int index, const std::stop_token &stop)
{
    const auto bytes = block(heifPages::pageOf(index, heifPages::Profile), stop);
    if (bytes.size() == 4)
        return CodedColors{bytes[0] << 8 | bytes[1], bytes[2] << 8 | bytes[3]}.profileUnlessSRGB();
    return bytes.empty() ? nullptr : std::make_shared<ICCProfile>(bytes.begin(), bytes.end());
}

PageSize HEIFPictures::sizeOf(int index, heifPages::OfPicture kind) const
{
    return m_document.pages().at(size_t(heifPages::pageOf(index, kind)));
}

SystemImageSource::Picture HEIFPictures::picture(
    int index, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    const KXSize wanted = flags.getScaledSize(sizeOf(index, heifPages::Whole));
    const KXSize copy = sizeOf(index, heifPages::SmallCopy);
    if (copy.width >= wanted.width && copy.height >= wanted.height) {
        try {
            return picture(index, heifPages::SmallCopy, flags, stop);
        } catch (const EndOfData &) { // which says nothing of the whole one
            if (stop.stop_requested())
                throw;
        }
    }
    return picture(index, heifPages::Whole, flags, stop);
}

SystemImageSource::Picture HEIFPictures::picture(
    int index, heifPages::OfPicture kind, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    const KXSize fullSize = sizeOf(index, heifPages::Whole);
    const PageSize page = sizeOf(index, kind);
    const bool hasAlpha = page.pixelBytes % 4 == 0;
    Picture picture{.fullSize = fullSize,
        .size = page,
        .format = {.planes = hasAlpha ? 4 : 3,
            .type = page.pixelBytes > 4 ? BitmapType::UInt16 : BitmapType::UInt8,
            .alpha = hasAlpha,
            .colorModel = ColorModel::RGB,
            .profile = profile(index, stop)}};
    if (flags.headerOnly || fullSize.isEmpty())
        return picture;
    checkPixels(m_stream, uint64_t(page.width), uint64_t(page.height));
    picture.shared = m_document.draw(heifPages::pageOf(index, kind), page, stop);
    return picture;
}
