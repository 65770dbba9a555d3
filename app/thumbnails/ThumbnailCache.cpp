/*
 * Finds and makes the small copies of pictures. A stored row counts only while its time and alias
 * equal those worked out afresh from the file's state, so a change to the picture shows up as a
 * miss. A copy that is made is rendered unturned and without edits, and is saved with the metadata
 * that a later lookup needs to rebuild its geometry. Both ways give a picture that reports the
 * original's frame size and orientation, so callers can apply edits to the copy as to the full
 * picture.
 */
#include "ThumbnailCache.h"

#include "BrowserPrefs.h"
#include "CpuRenderer.h"
#include "FileFacts.h"
#include "IVColorSpace.h"
#include "Image.h"
#include "StillPicture.h"
#include "SystemImageDestination.h"
#include "cameraPreview.h"
#include "rememberedFacts.h"

#include <algorithm>

namespace fs = std::filesystem;
using KXImageIO::Metadata;

namespace {

// The sides of copies, in pixels: room for usual cells, and for what is left of cropped pictures.
constexpr int smallestSide = 400;
constexpr int largestSide = 2000;

// What tells a copy of one version of a picture from the next.
DBThumbnail rowOf(const PictureState &version, const fs::path &picture)
{
    DBThumbnail row;
    row.alias = rememberedFacts::textOf(version, picture);
    for (const auto &file : {version.picture, version.sidecar}) {
        // The later of the two times counts, so a sidecar written after the picture makes the row
        // differ. Whole seconds and the rest are converted apart: 1700000000 seconds and a rest of
        // 500000000 become 1700000000.5.
        if (file) {
            row.tmsCreate = std::max(row.tmsCreate,
                double(file->contentTime / FileState::second)
                    + 1e-9 * double(file->contentTime % FileState::second));
        }
    }
    return row;
}

// None when it is not what we store.
std::shared_ptr<Metadata> decoded(const QByteArray &bytes)
{
    auto metadata = std::make_shared<Metadata>();
    const auto data = reinterpret_cast<const uint8_t *>(bytes.constData());
    // Bytes that can't be read and metadata without a frame size are treated alike. Without the
    // size, find() couldn't tell how large the copy has to be.
    const bool isRead = metadata->deserialize({data, size_t(bytes.size())});
    return isRead && !FileFacts(*metadata).size.isEmpty() ? metadata : nullptr;
}

// With all that is needed to draw the copy in the picture's place.
QByteArray encodedMetadata(const Picture &picture)
{
    const std::vector<uint8_t> bytes = describedMetadata(picture, *picture.metadata()).serialize();
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

QSize sizeToDraw(const Picture &picture, const Edits &edits, QSize box)
{
    return sizeToDraw(thumbnailGeometry(picture, edits, box));
}

bool suffices(const Picture &copy, const Edits &edits, QSize box)
{
    // The geometry comes from the original's frame size, which the copy carries, and not from the
    // copy's own pixels.
    const QSize wanted = sizeToDraw(copy, edits, box);
    const QSize there = copy.pixels(0, wanted)->size();
    // With 300 x 201 wanted, a copy of 300 x 200 still passes, but one of 300 x 199 does not.
    return there.width() + 1 >= wanted.width() && there.height() + 1 >= wanted.height(); // both were rounded
}

// None when it would be too large to be worth it.
QImage copyOf(const Picture &picture, QSize wanted, const std::stop_token &stop)
{
    const QSize frame = picture.frameSize(0);
    const int frameSide = std::max(frame.width(), frame.height());
    // A frame of 6000 x 4000 wanted at 300 x 200 gets a side of 400, thus a scale of 400 / 6000. A
    // frame of 300 x 200 is not enlarged to reach 400, as its own side is the lower limit then.
    const int side = std::max({wanted.width(), wanted.height(), std::min(frameSide, smallestSide)});
    if (side > largestSide)
        return {};
    // Orientation 1 leaves the pixels unturned. The real orientation is handed on beside the copy,
    // and turning here as well would apply it twice.
    Edits asStored;
    asStored.frames[Edits::AllFrames].orientation = 1;
    const RenderImage recipe = picture.renderImage(0, asStored, double(side) / frameSide);
    const bool hasAlpha = recipe.source->hasAlpha();
    return CpuRenderer().render(recipe, QRect(QPoint(), recipe.size()), *IVColorSpace::sRGB(),
        hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888, stop);
}

QByteArray encoded(const QImage &copy)
{
    // JPEG has no alpha channel, so transparent copies go into a TIFF. The format that copyOf()
    // chose decides which it is.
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

std::shared_ptr<const Picture> ThumbnailCache::find(const IVImage &image, QSize box)
{
    // Read once, so that the row is compared with the same state that the picture is given as its
    // version below.
    const auto version = PictureState::of(image.path());
    const auto stored = current(image, version);
    const auto metadata = stored ? decoded(stored->metadata) : nullptr;
    // No row, metadata that can't be read and an image that can't be decoded all end as a null
    // copy, and the caller goes on to make().
    const QImage copy = metadata ? QImage::fromData(stored->thumbnail) : QImage();
    if (copy.isNull())
        return nullptr;
    image.facts(); // which may have changed without the pixels
    const FileFacts facts(*metadata);
    const auto picture = std::make_shared<StillPicture>(copy, facts.size, facts.orientation);
    picture->setVersion(version);
    return suffices(*picture, image.knownEdits(), box) ? picture : nullptr;
}

std::shared_ptr<const Picture> ThumbnailCache::make(IVImage &image, QSize box, const std::stop_token &stop)
{
    // What is on a camera stays out of the database.
    if (const auto &item = image.cameraFile()) {
        // Without a preview the file itself is loaded.
        const auto preview = cameraPreview(*item, box, stop);
        return preview ? preview : image.load(box, stop);
    }
    // At least as many pixels as the smallest copy may need: a box of 200 x 150 loads for 400 x
    // 400.
    const auto picture = image.load(box.expandedTo({smallestSide, smallestSide}), stop);
    // An animation is played from its file anyway.
    if (!picture || !isEnabled() || picture->animates())
        return picture;
    const QImage copy = copyOf(*picture, sizeToDraw(*picture, image.knownEdits(), box), stop);
    if (copy.isNull())
        return picture;
    // What is in memory may be older than the file.
    DBThumbnail stored = rowOf(picture->version(), image.path());
    stored.thumbnail = encoded(copy);
    stored.metadata = encodedMetadata(*picture);
    // If the file has changed since it was loaded, this row keeps the older time and current()
    // will refuse it.
    m_database.save(image.path(), stored);
    const auto small =
        std::make_shared<StillPicture>(copy, picture->frameSize(0), picture->frameOrientation(0));
    small->setVersion(picture->version());
    return small;
}

std::optional<DBThumbnail> ThumbnailCache::current(const IVImage &image, const PictureState &version)
{
    auto stored = isEnabled() && image.isOnDisk() ? m_database.findWithPath(image.path()) : std::nullopt;
    if (!stored)
        return std::nullopt;
    // make() fills its rows through rowOf() too, so both sides come from the same arithmetic and
    // can be compared exactly.
    const DBThumbnail now = rowOf(version, image.path());
    return stored->tmsCreate == now.tmsCreate && stored->alias == now.alias ? stored : std::nullopt;
}
