#include "ImageContainer.h"

#include "Frame.h"

#include <algorithm>
#include <utility>

namespace KXImageIO {

std::shared_ptr<const ImageContainer> ImageContainer::getImageContainer() const
{
    return std::static_pointer_cast<const ImageContainer>(weak_from_this().lock());
}

KXSize ImageContainer::size() const
{
    std::lock_guard lock(m_mutex);
    return m_size;
}

void ImageContainer::setSize(KXSize size)
{
    {
        std::lock_guard lock(m_mutex);
        m_size = size;
    }
    metadata().addTag(Metadata::ImageIO, Tag::buildTag32(Metadata::Width, uint32_t(size.width), true));
    metadata().addTag(Metadata::ImageIO, Tag::buildTag32(Metadata::Height, uint32_t(size.height), true));
}

FrameSequence ImageContainer::sequence() const
{
    std::lock_guard lock(m_mutex);
    return m_sequence;
}

void ImageContainer::addFrame(std::shared_ptr<Frame> frame)
{
    std::lock_guard lock(m_mutex);
    m_sequence.frames.push_back(std::move(frame));
}

void ImageContainer::removeLastFrame()
{
    std::shared_ptr<Frame> removed;
    std::lock_guard lock(m_mutex);
    removed = std::move(m_sequence.frames.back());
    m_sequence.frames.pop_back();
}

void ImageContainer::expectFrames(size_t count)
{
    std::lock_guard lock(m_mutex);
    m_sequence.expected = std::max(m_sequence.expected, count);
}

void ImageContainer::setDelay(size_t frame, double seconds)
{
    std::lock_guard lock(m_mutex);
    m_sequence.setDelay(frame, seconds);
}

void ImageContainer::setAnimates()
{
    std::lock_guard lock(m_mutex);
    m_sequence.animates = true;
}

void ImageContainer::clear()
{
    FrameSequence dropped;
    {
        std::lock_guard lock(m_mutex);
        dropped = std::exchange(m_sequence, {});
    }
    metadata().clear();
}

} // namespace KXImageIO
