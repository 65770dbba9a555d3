#include "Exiv2Reader.h"

#include "Exiv2Tags.h"
#include "XMPTags.h"

#include <cstring>
#include <mutex>
#include <stdexcept>
#include <string_view>

#include <exiv2/exiv2.hpp>
#include <libintl.h>

namespace KXImageIO {

using namespace std::string_view_literals;

static void lockNamespaces(void *mutex, bool lock)
{
    auto names = static_cast<std::recursive_mutex *>(mutex);
    lock ? names->lock() : names->unlock();
}

void startExiv2()
{
    static std::recursive_mutex namespaces;
    static std::once_flag started;
    std::call_once(started, [] {
        Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
        Exiv2::enableBMFF(true);
        Exiv2::XmpParser::initialize(lockNamespaces, &namespaces);
        // Its texts stay as they are in the source: the first call sets the folder of translations, the
        // second one leads nowhere.
        Exiv2::exvGettext("");
        bindtextdomain("exiv2", "/nonexistent");
    });
}

// No camera and no editor writes more; what does is made to keep the parsers busy.
static void checkSize(Metadata::Bytes block)
{
    constexpr size_t largest = 1 << 26;
    if (block.size() > largest)
        throw std::runtime_error("Too much metadata");
}

static bool startsWith(Metadata::Bytes data, std::string_view text)
{
    return data.size() >= text.size() && std::memcmp(data.data(), text.data(), text.size()) == 0;
}

ReadTags readExifBlock(Metadata::Bytes data)
{
    checkSize(data);
    constexpr auto header = "Exif\0\0"sv;
    if (startsWith(data, header))
        data = data.subspan(header.size());
    if (!(startsWith(data, "II*\0"sv) || startsWith(data, "MM\0*"sv)))
        throw std::runtime_error("Not an Exif block");
    startExiv2();
    Exiv2::ExifData exif;
    Exiv2::ExifParser::decode(exif, data.data(), static_cast<uint32_t>(data.size()));
    return tagsOf(exif);
}

// The record inside Photoshop's resources, or the data itself.
static Metadata::Bytes iptcRecord(Metadata::Bytes data)
{
    constexpr auto header = "Photoshop 3.0\0"sv;
    if (startsWith(data, header))
        data = data.subspan(header.size());
    if (!startsWith(data, "8BIM"))
        return data;
    const Exiv2::byte *record = nullptr;
    uint32_t headerSize = 0, size = 0;
    if (Exiv2::Photoshop::locateIptcIrb(
            data.data(), static_cast<long>(data.size()), &record, &headerSize, &size))
        return {};
    return {record + headerSize, size};
}

ReadTags readIPTCBlock(Metadata::Bytes data)
{
    checkSize(data);
    startExiv2();
    Metadata::Bytes record = iptcRecord(data);
    Exiv2::IptcData iptc;
    if (Exiv2::IptcParser::decode(iptc, record.data(), static_cast<uint32_t>(record.size())) || iptc.empty())
        throw std::runtime_error("Not an IPTC block");
    return {tagsOf(iptc), {}, {}};
}

ReadTags readXMP(Metadata::Bytes packet)
{
    checkSize(packet);
    startExiv2();
    Exiv2::XmpData xmp;
    if (Exiv2::XmpParser::decode(xmp, std::string(packet.begin(), packet.end())))
        throw std::runtime_error("Not an XMP packet");
    return {{}, tagsOf(xmp), {}};
}

static ReadTags tagsOf(Exiv2::Image &image)
{
    image.readMetadata();
    ReadTags result = tagsOf(image.exifData());
    std::ranges::move(tagsOf(image.iptcData()), std::back_inserter(result.tags));
    result.xmpTags = tagsOf(image.xmpData());
    return result;
}

ReadTags readPictureFile(const std::filesystem::path &path)
{
    startExiv2();
    // An absolute path is never taken for an address.
    return tagsOf(*Exiv2::ImageFactory::open(std::filesystem::absolute(path).string()));
}

ReadTags readPictureFile(Metadata::Bytes file)
{
    startExiv2();
    return tagsOf(*Exiv2::ImageFactory::open(file.data(), static_cast<long>(file.size())));
}

} // namespace KXImageIO
