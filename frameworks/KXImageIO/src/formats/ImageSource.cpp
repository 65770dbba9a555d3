#include "ImageSource.h"

#include "AnimationCanvas.h"
#include "Frame.h"
#include "HalvingWriter.h"
#include "ImageContainer.h"
#include "RescaleFactory.h"
#include "Samples.h"
#include "claims.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <stdexcept>
#include <utility>

namespace KXImageIO {

namespace {

// Halved layers go down to about this many pixels on the longer side.
constexpr int smallestLayer = 256;
// Beyond these a size is damage, not a picture.
constexpr int largestSide = 1 << 20;
constexpr int64_t largestArea = int64_t(1) << 36;

struct HasEnough { };

// Exif's dots an inch count before those that the format itself has a place for, and most have none.
void takeResolution(const Metadata &metadata, LayerFormat &format)
{
    enum : uint16_t { Horizontal = 282, Vertical = 283, Unit = 296 };
    constexpr int64_t inch = 2;
    constexpr int64_t centimetre = 3;
    constexpr int mostDots = 32767;
    const auto unitTag = metadata.getTag(Metadata::Image, Unit);
    const int64_t unit = unitTag ? unitTag->integer() : inch;
    if (unit != inch && unit != centimetre)
        return;
    for (const auto &[number, resolution] : {std::pair(Horizontal, &LayerFormat::horizontalResolution),
             {Vertical, &LayerFormat::verticalResolution}}) {
        const auto tag = metadata.getTag(Metadata::Image, number);
        const double dots = tag ? tag->real() * (unit == centimetre ? 2.54 : 1) : 0;
        if (dots >= 1 && dots <= mostDots)
            format.*resolution = int(std::lround(dots));
    }
}

// Halved until all its layers may be held.
KXSize sizeToHold(KXSize size, const LayerFormat &format, const IOStream &stream)
{
    const auto bytes = [&] {
        const uint64_t colors = format.palette ? 3 : 1;
        return uint64_t(size.area()) * storedPixelBytes(format) * colors * 4 / 3;
    };
    while (!mayHoldLayers(stream, bytes()) && size.area() > smallestLayer)
        size = halvedSize(size);
    return size;
}

void checkSize(KXSize size)
{
    if (size.isEmpty())
        throw std::runtime_error("The picture has no pixels");
    if (std::max(size.width, size.height) > largestSide || size.area() > largestArea)
        throw std::runtime_error("The picture is too large");
}

constexpr uint64_t largestScreen = 3840 * 2160 * 4;

// In bytes that take as long to write. The tiniest frame needs its layer and its metadata, and an animation
// larger than screens is composed in memory that the system has to clear for each frame.
uint64_t costOfFrame(uint64_t bytes, bool animates)
{
    constexpr uint64_t leastCost = 256 << 10;
    return bytes > largestScreen && animates ? 3 * bytes : std::max(bytes, leastCost);
}

// What a frame draws on a canvas costs less than new pixels when it turns out as it was before.
uint64_t costOfDrawing(uint64_t bytes)
{
    constexpr uint64_t drawnForOneNew = 4;
    return costOfFrame(bytes > largestScreen ? bytes : bytes / drawnForOneNew, true);
}

// Frames share the tiles that don't change, so small ones are best, as long as there are not too many to
// list.
int tileSideOfCanvas(KXSize size)
{
    constexpr int mostTiles = 2048;
    int side = 64;
    while (side < Layer::largestTile && size.area() / side / side > mostTiles)
        side *= 2;
    return side;
}

// With those of the halved layers.
uint64_t numberOfTiles(KXSize size, int side)
{
    const auto along = [side](int length) { return uint64_t(length + side - 1) / uint64_t(side); };
    return along(size.width) * along(size.height) * 4 / 3;
}

} // namespace

void ImageSource::loadImage(
    ImageContainer &container, const ImageLoadFlags &flags, IOStream &stream, std::stop_token stop)
{
    m_container = &container;
    m_flags = &flags;
    m_stream = &stream;
    m_stop = std::move(stop);

    loadFrames();
    if (container.frames().empty())
        throw std::runtime_error("The file holds no picture");
}

void ImageSource::loadFrames()
{
    try {
        loadImageHeader();
        if (!hasEnough())
            loadImageData();
    } catch (const HasEnough &) {
    } catch (const EndOfData &) {
        // What came is kept. A frame that never got a row is none.
        if (m_writer && m_writer->row() == 0)
            container().removeLastFrame();
        if (container().frames().empty() || isAborting())
            throw;
    }
}

Metadata &ImageSource::metadata()
{
    return m_container->metadata();
}

Metadata &ImageSource::frameMetadata()
{
    return m_frame->metadata();
}

bool ImageSource::hasEnough() const
{
    return (m_flags->headerOnly && m_frameCount > 0) || (m_flags->scaled && m_frameCount > 1);
}

FilterWriter &ImageSource::writer()
{
    if (hasEnough())
        throw HasEnough();
    return *m_writer;
}

void ImageSource::checkAborting() const
{
    if (hasEnough())
        throw HasEnough();
    if (isAborting())
        throw std::runtime_error("The load was stopped");
}

void ImageSource::createFrame(const FrameDescription &description)
{
    const KXSize decoded = description.imageSize.isEmpty() ? description.fullSize : description.imageSize;
    checkSize(description.fullSize);
    checkSize(decoded);
    checkAborting();
    countFrame(description, decoded);

    const bool continues = description.changed && m_frame && m_frame->size() == decoded;
    auto layers = continues ? copiedLayers() : newLayers(description, decoded);
    m_part = continues ? RescaleFactory::partToWrite(*description.changed, layers) : KXRect(decoded);
    if (!m_flags->headerOnly)
        m_writer = continues
            ? RescaleFactory::buildPartFilter(m_part, layers)
            : RescaleFactory::buildRescaleFilter(decoded, layers.front(), {layers.begin() + 1, layers.end()});

    std::ranges::reverse(layers);
    m_frame = std::make_shared<Frame>(m_container->getImageContainer(), std::move(layers));
    if (m_frameCount == 0)
        m_container->setSize(m_flags->fullSize.isEmpty() ? description.fullSize : m_flags->fullSize);
    m_container->addFrame(m_frame);
    ++m_frameCount;
}

// Small frames may claim a huge picture again and again.
void ImageSource::countFrame(const FrameDescription &description, KXSize decoded)
{
    const auto bytes = [&](KXSize size) {
        return uint64_t(size.area()) * uint64_t(description.format.planes);
    };
    m_costOfFrame = description.changed ? costOfDrawing(bytes(description.changed->size()))
                                        : costOfFrame(bytes(decoded), m_animates);
    m_costOfFrames += m_costOfFrame;
    // Pixels may rest on the disk, but not the lists of them: a quarter of a gigabyte.
    constexpr uint64_t mostTiles = 16 << 20;
    m_tilesOfFrames +=
        numberOfTiles(decoded, description.changed ? tileSideOfCanvas(decoded) : Layer::largestTile);
    if (m_frame && (m_tilesOfFrames > mostTiles || !mayHoldFrames(stream(), m_costOfFrames))) {
        container().expectFrames(size_t(m_frameCount) + 1);
        throw EndOfData("The file has more frames than it can hold");
    }
}

std::vector<std::shared_ptr<Layer>> ImageSource::newLayers(
    const FrameDescription &description, KXSize decoded)
{
    LayerFormat format = description.format;
    if (!format.profile)
        format.profile = m_flags->profile;
    if (m_frameCount == 0)
        takeResolution(m_container->metadata(), format);
    const KXSize wanted = m_flags->getScaledSize(decoded);
    const KXSize held = sizeToHold(wanted, format, stream());
    if (held != wanted)
        metadata().addTag(Metadata::ImageIO, Tag::buildTag16(Metadata::DetailLeftOut, 1));
    const int tileSide = description.changed ? tileSideOfCanvas(held) : Layer::largestTile;
    std::vector layers{std::make_shared<Layer>(held, format, tileSide)};
    if (!m_flags->scaled)
        std::ranges::move(
            RescaleFactory::halvedLayers(*layers.front(), smallestLayer), std::back_inserter(layers));
    return layers;
}

std::vector<std::shared_ptr<Layer>> ImageSource::copiedLayers() const
{
    std::vector<std::shared_ptr<Layer>> layers;
    for (const auto &layer : m_frame->layers() | std::views::reverse)
        layers.push_back(std::make_shared<Layer>(*layer));
    return layers;
}

void ImageSource::writeCanvas(const AnimationCanvas &canvas)
{
    constexpr int rowsAtOnce = 64; // they stay in the processor's cache
    for (int y = 0; y < m_part.height; y += rowsAtOnce) {
        checkAborting();
        writer().writeLines(canvas.pixelAt(m_part.x, m_part.y + y), canvas.rowBytes(),
            std::min(rowsAtOnce, m_part.height - y));
    }
    uint64_t ownBytes = 0;
    for (const auto &layer : m_frame->layers())
        ownBytes += layer->ownBytes();
    const uint64_t largestBytes = ownBytes * 3 / 4; // the halved layers of a whole one take the rest
    const uint64_t cost = costOfFrame(largestBytes, m_animates);
    m_costOfFrames += std::max(cost, m_costOfFrame) - m_costOfFrame;
}

void ImageSource::setUTI(std::string_view identifier, bool overwrite)
{
    if (overwrite || !metadata().getTag(Metadata::ImageIO, Metadata::UTI))
        metadata().addTag(Metadata::ImageIO, Tag::buildTagString(Metadata::UTI, identifier));
    if (m_frame)
        frameMetadata().addTag(Metadata::ImageIO, Tag::buildTagString(Metadata::UTI, identifier));
}

void ImageSource::setOrientation(int orientation)
{
    metadata().addTag(Metadata::Image, Tag::buildTag16(Metadata::OrientationTag, uint16_t(orientation)));
}

void ImageSource::fixOrientation(int orientation)
{
    m_fixedOrientation = orientation;
    setOrientation(orientation);
}

void ImageSource::holdMemory(uint64_t pictureBytes)
{
    checkMemory(pictureBytes);
    m_memory.reset();
    if (!m_flags->headerOnly)
        m_memory.emplace(pictureBytes, m_stop);
}

void ImageSource::setDelay(size_t frame, double seconds)
{
    container().setDelay(frame, seconds);
}

void ImageSource::setAnimates(size_t frames)
{
    m_animates = true;
    container().expectFrames(frames);
    container().setAnimates();
}

} // namespace KXImageIO
