#include "systemImages.h"

#include "HEIFPictures.h"
#include "IconPictures.h"
#include "JPEG2000Pictures.h"
#include "PICTPicture.h"
#include "PhotoshopPicture.h"
#include "PluginPicture.h"

#include <array>
#include <string_view>

using namespace KXImageIO;
using namespace std::string_view_literals;

namespace {

struct Format {
    bool (*check)(std::string_view header);
    std::unique_ptr<SystemImageSource> (*open)(IOStream &stream);
};

template <typename Source> std::unique_ptr<SystemImageSource> make(IOStream &stream)
{
    return std::make_unique<Source>(stream);
}

constexpr Format formats[] = {
    {HEIFPictures::check, make<HEIFPictures>},
    {JPEG2000Pictures::check, make<JPEG2000Pictures>},
    {PhotoshopPicture::check, make<PhotoshopPicture>},
    {PICTPicture::check, make<PICTPicture>},
    {IconPictures::check, make<IconPictures>},
    {PluginPicture::check, make<PluginPicture>},
};

std::unique_ptr<SystemImageSource> open(IOStream &stream)
{
    std::array<char, 4096> buffer;
    stream.seek(0);
    const std::string_view header(buffer.data(), stream.read(buffer.data(), buffer.size()));
    stream.seek(0);
    for (const Format &format : formats) {
        if (format.check(header))
            return format.open(stream);
    }
    return nullptr;
}

} // namespace

void installSystemImages()
{
    SystemImageSource::setOpener(open);
}
