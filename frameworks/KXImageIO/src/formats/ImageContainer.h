#pragma once

#include "FrameContainer.h"
#include "FrameSequence.h"
#include "KXRect.h"

#include <mutex>

namespace KXImageIO {

class ImageGroup;

// What a reader fills: frames, their order, and the metadata of the whole picture. Others may look at it
// meanwhile and get copies of its lists.
class ImageContainer : public FrameContainer {
public:
    std::shared_ptr<const ImageContainer> getImageContainer() const override;

    // What all images of the same path share; none for a container that belongs to no file.
    virtual std::shared_ptr<ImageGroup> getImageGroup() const { return {}; }

    // The picture at full size in stored orientation, whatever size was decoded. 0 x 0 until it is known.
    KXSize size() const;
    void setSize(KXSize size);

    FrameSequence sequence() const;
    std::vector<std::shared_ptr<Frame>> frames() const { return sequence().frames; }
    void addFrame(std::shared_ptr<Frame> frame);
    void removeLastFrame();
    void expectFrames(size_t count); // at least so many in all
    void setDelay(size_t frame, double seconds);
    void setAnimates();

    // Drops frames and metadata. The size stays.
    void clear();

private:
    mutable std::mutex m_mutex; // never held while a frame is released
    KXSize m_size;
    FrameSequence m_sequence;
};

} // namespace KXImageIO
