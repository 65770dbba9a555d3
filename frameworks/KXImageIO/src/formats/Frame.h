#pragma once

#include "FrameContainer.h"
#include "Layer.h"

#include <memory>
#include <vector>

namespace KXImageIO {

// One page or animation frame: the same picture in one or more sizes.
class Frame : public FrameContainer {
public:
    // The layers go from the smallest to the one that the reader fills.
    Frame(std::weak_ptr<const ImageContainer> image, std::vector<std::shared_ptr<Layer>> layers);

    std::shared_ptr<const ImageContainer> getImageContainer() const override { return m_image.lock(); }

    // The pixels there are, in stored orientation.
    KXSize size() const { return m_layers.back()->size(); }
    const std::vector<std::shared_ptr<Layer>> &layers() const { return m_layers; }

    // The smallest layer that shows the frame at this size without loss: equal, or larger in both sides. The
    // largest when none suffices, and for an empty size. It may still be filling.
    std::shared_ptr<Layer> getCompositeLayer(KXSize size) const;

private:
    const std::weak_ptr<const ImageContainer> m_image;
    const std::vector<std::shared_ptr<Layer>> m_layers;
};

} // namespace KXImageIO
