#include "ThumbnailCache.h"

#include "BrowserPrefs.h"
#include "CpuRenderer.h"
#include "FileFacts.h"
#include "IVColorSpace.h"
#include "Image.h"
#include "StillPicture.h"
#include "SystemImageDestination.h"

#include <algorithm>

#include <sys/stat.h>

namespace fs = std::filesystem;
using KXImageIO::Metadata;

namespace {

// The sides of copies, in pixels: room for usual cells, and for what is left of cropped pictures.
constexpr int smallestSide = 400;
constexpr int largestSide = 2000;

double modificationTime(const fs::path &file)
{
    struct stat status;
    return stat(file.c_str(), &status) ? 0 : status.st_mtim.tv_sec + 1e-9 * status.st_mtim.tv_nsec;
}

// Tells one version of a picture from the next. The file beside it has a say in its metadata.
double dateOf(const fs::path &picture)
{
    return std::max(modificationTime(picture), modificationTime(fs::path(picture).replace_extension(".xmp")));
}

// None when it is not what we store.
std::shared_ptr<Metadata> decoded(const QByteArray &bytes)
{
    auto metadata = std::make_shared<Metadata>();
    const auto data = reinterpret_cast<const uint8_t *>(bytes.constData());
    const bool isRead = metadata->deserialize({data, size_t(bytes.size())});
    return isRead && !FileFacts(*metadata).size.isEmpty() ? metadata : nullptr;
}

// With all that is needed to draw the copy in the picture's place.
QByteArray encodedMetadata(const IVImage &image, const Picture &picture)
{
    const std::vector<uint8_t> bytes =
        describedMetadata(picture, picture.kxImage() ? picture.kxImage()->metadata() : *image.metadata())
            .serialize();
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

QSize sizeToDraw(const Picture &picture, const Edits &edits, QSize box)
{
    return sizeToDraw(thumbnailGeometry(picture, edits, box));
}

bool suffices(const Picture &copy, const Edits &edits, QSize box)
{
    const QSize wanted = sizeToDraw(copy, edits, box);
    const QSize there = copy.pixels(0, wanted)->size();
    return there.width() + 1 >= wanted.width() && there.height() + 1 >= wanted.height(); // both were rounded
}

// None when it would be too large to be worth it.
QImage copyOf(const Picture &picture, QSize wanted, const std::stop_token &stop)
{
    const QSize frame = picture.frameSize(0);
    const int frameSide = std::max(frame.width(), frame.height());
    const int side = std::max({wanted.width(), wanted.height(), std::min(frameSide, smallestSide)});
    if (side > largestSide)
        return {};
    Edits asStored;
    asStored.frames[Edits::AllFrames].orientation = 1;
    const RenderImage recipe = picture.renderImage(0, asStored, double(side) / frameSide);
    const bool hasAlpha = recipe.source->hasAlpha();
    return CpuRenderer().render(recipe, QRect(QPoint(), recipe.size()), *IVColorSpace::sRGB(),
        hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888, stop);
}

QByteArray encoded(const QImage &copy)
{
    if (copy.hasAlphaChannel())
        return SystemImageDestination::ofType("public.tiff").encode(copy);
    return SystemImageDestination::ofType("public.jpeg")
        .encode(copy, {.quality = BrowserPrefs::sharedPrefs().thumbnailCacheQuality()});
}

bool isEnabled()
{
    return BrowserPrefs::sharedPrefs().thumbnailCacheEnabled();
}

} // namespace

PictureGeometry thumbnailGeometry(const Picture &picture, const Edits &edits, QSize box)
{
    PictureGeometry geometry =
        pictureGeometry(picture.frameSize(0), picture.frameOrientation(0), edits.frame(0));
    geometry.scale = geometry.scaleToFit(box, false);
    return geometry;
}

std::shared_ptr<const Picture> ThumbnailCache::find(const IVImage &image, QSize box) const
{
    const auto stored = current(image);
    const auto metadata = stored ? decoded(stored->metadata) : nullptr;
    const QImage copy = metadata ? QImage::fromData(stored->thumbnail) : QImage();
    if (copy.isNull())
        return nullptr;
    image.learn(*metadata);
    const FileFacts facts(*metadata);
    const auto picture = std::make_shared<StillPicture>(copy, facts.size, facts.orientation);
    return suffices(*picture, image.edits(), box) ? picture : nullptr;
}

std::shared_ptr<const Picture> ThumbnailCache::make(IVImage &image, QSize box, const std::stop_token &stop)
{
    const double date = dateOf(image.path()); // of before, so that a change meanwhile is noticed
    const auto picture = image.load(box.expandedTo({smallestSide, smallestSide}), stop);
    // Only the file knows of more frames.
    if (!picture || !isEnabled() || picture->numberOfFrames() != 1)
        return picture;
    const QImage copy = copyOf(*picture, sizeToDraw(*picture, image.edits(), box), stop);
    if (copy.isNull())
        return picture;
    m_database.save(image.path(), {encoded(copy), encodedMetadata(image, *picture), date});
    return std::make_shared<StillPicture>(copy, picture->frameSize(0), picture->frameOrientation(0));
}

std::optional<DBThumbnail> ThumbnailCache::current(const IVImage &image) const
{
    auto stored = isEnabled() ? m_database.findWithPath(image.path()) : std::nullopt;
    return stored && stored->tmsCreate == dateOf(image.path()) ? stored : std::nullopt;
}
