#include "ImageSource.h"

#include "Frame.h"
#include "HalvingWriter.h"
#include "ImageContainer.h"
#include "RescaleFactory.h"
#include "Samples.h"
#include "claims.h"

#include <algorithm>
#include <stdexcept>

namespace KXImageIO {

namespace {

// Halved layers go down to about this many pixels on the longer side.
constexpr int smallestLayer = 256;
// Beyond these a size is damage, not a picture.
constexpr int largestSide = 1 << 20;
constexpr int64_t largestArea = int64_t(1) << 36;

struct HasEnough { };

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

// In bytes that take as long to write. The tiniest frame needs its layer and its metadata, and an animation
// larger than screens is composed in memory that the system has to clear for each frame.
uint64_t costOfFrame(uint64_t bytes, bool animates)
{
    constexpr uint64_t leastCost = 256 << 10;
    constexpr uint64_t largestScreen = 3840 * 2160 * 4;
    return bytes > largestScreen && animates ? 3 * bytes : std::max(bytes, leastCost);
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
        if (container().frames().empty())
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
    // Small frames may claim a huge picture again and again.
    m_bytesOfFrames +=
        costOfFrame(uint64_t(decoded.area()) * uint64_t(description.format.planes), m_animates);
    if (m_frame && !mayHoldFrames(stream(), m_bytesOfFrames)) {
        metadata().addTag(Metadata::ImageIO, Tag::buildTag16(FramesLeftOutTag, 1));
        throw EndOfData("The file has more frames than it can hold");
    }

    LayerFormat format = description.format;
    if (!format.profile)
        format.profile = m_flags->profile;
    const KXSize wanted = m_flags->getScaledSize(decoded);
    const KXSize held = sizeToHold(wanted, format, stream());
    if (held != wanted)
        metadata().addTag(Metadata::ImageIO, Tag::buildTag16(DetailLeftOutTag, 1));
    auto layer = std::make_shared<Layer>(held, format);
    std::vector<std::shared_ptr<Layer>> halved;
    if (!m_flags->scaled)
        halved = RescaleFactory::halvedLayers(*layer, smallestLayer);
    if (!m_flags->headerOnly)
        m_writer = RescaleFactory::buildRescaleFilter(decoded, layer, halved);

    std::vector<std::shared_ptr<Layer>> layers(halved.rbegin(), halved.rend());
    layers.push_back(std::move(layer));
    m_frame = std::make_shared<Frame>(m_container->getImageContainer(), std::move(layers));
    if (m_container->frames().empty())
        m_container->setSize(m_flags->fullSize.isEmpty() ? description.fullSize : m_flags->fullSize);
    m_container->addFrame(m_frame);
    ++m_frameCount;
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

void ImageSource::setAnimates()
{
    m_animates = true;
    container().setAnimates();
}

} // namespace KXImageIO
