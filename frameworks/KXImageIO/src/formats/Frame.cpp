#include "Frame.h"

#include <algorithm>

namespace KXImageIO {

Frame::Frame(std::weak_ptr<const ImageContainer> image, std::vector<std::shared_ptr<Layer>> layers)
    : m_image(std::move(image))
    , m_layers(std::move(layers))
{
}

std::shared_ptr<Layer> Frame::getCompositeLayer(KXSize size) const
{
    if (size.isEmpty())
        return m_layers.back();
    auto layer = std::find_if(m_layers.begin(), m_layers.end(), [size](const auto &candidate) {
        KXSize own = candidate->size();
        return own == size || (own.width > size.width && own.height > size.height);
    });
    return layer == m_layers.end() ? m_layers.back() : *layer;
}

} // namespace KXImageIO
