/*
 * Answers a picture's questions about frames, pixels, timing and metadata from a decoded image.
 * Calls that take a frame mostly go through frameAt(), which turns a bad index into a null pointer
 * that they answer with a neutral value. pixels() keeps one converted entry per layer, and returns
 * pointers that keep their owner alive.
 */
#include "LibraryPicture.h"

#include "Frame.h"
#include "Image.h"

using namespace KXImageIO;

namespace {

// What the numbers mean when no profile tells.
const IVColorSpace::Pointer &untaggedColorSpace(const Image &image)
{
    return image.getColorSpaceType() == FrameContainer::AdobeRGB ? IVColorSpace::adobeRGB1998()
                                                                 : IVColorSpace::sRGB();
}

} // namespace

LibraryPicture::LibraryPicture(std::shared_ptr<const Image> image)
    : m_image(std::move(image))
{
}

std::shared_ptr<Frame> LibraryPicture::frameAt(int frame) const
{
    const auto frames = m_image->frames();
    // The sign is tested before the cast, which would turn -1 into a huge index.
    return frame >= 0 && size_t(frame) < frames.size() ? frames[size_t(frame)] : nullptr;
}

int LibraryPicture::numberOfFrames() const
{
    return int(m_image->frames().size());
}

bool LibraryPicture::lacksFrames() const
{
    return m_image->sequence().lacksFrames();
}

// Only the image knows the full size of a frame that was reduced while it was read.
QSize LibraryPicture::frameSize(int frame) const
{
    const auto found = frameAt(frame);
    if (!found)
        return {};
    // The first frame and those of an animation take the size of the whole image; other frames,
    // such as further pages, have their own.
    const KXSize size = frame == 0 || animates() ? m_image->size() : found->size();
    return {size.width, size.height};
}

int LibraryPicture::frameOrientation(int frame) const
{
    const auto found = frameAt(frame);
    return found ? found->calcOrientation() : 1;
}

bool LibraryPicture::isComplete() const
{
    return m_image->state() == Image::State::Loaded;
}

std::shared_ptr<const PixelSource> LibraryPicture::pixels(int frame, QSize wanted) const
{
    const auto found = frameAt(frame);
    if (!found)
        return nullptr;
    const auto layer = found->getCompositeLayer({wanted.width(), wanted.height()});
    // Taken only now, so that threads don't wait here for each other's compositing.
    std::lock_guard lock(m_mutex);
    auto known = m_pixels.find(layer.get());
    if (known == m_pixels.end()) {
        const auto space = IVColorSpace::ofLayer(layer->format(), untaggedColorSpace(*m_image));
        // Entries of a std::map stay where they are when others are added, so pointers given out
        // earlier remain valid.
        known = m_pixels.try_emplace(layer.get(), layer, space).first;
    }
    // Points to the entry but shares ownership of this picture, which must therefore itself be
    // held by a shared_ptr.
    return {shared_from_this(), &known->second};
}

std::shared_ptr<const Metadata> LibraryPicture::metadata() const
{
    // Shares ownership of the image, so the metadata may outlive this picture.
    return {m_image, &m_image->metadata()};
}

bool LibraryPicture::animates() const
{
    return m_image->sequence().animates;
}

double LibraryPicture::delay(int frame) const
{
    return m_image->sequence().getDelay(size_t(frame));
}
