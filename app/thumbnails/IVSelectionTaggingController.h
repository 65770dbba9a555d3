#pragma once

#include "IVImage.h"

// Images that are marked apart from any selection, in the order of their marking. An icon view frames them.
// Nobody is told of a change, and no command of Vosk makes one.
class IVSelectionTaggingController {
public:
    // These three answer whether anything changed.
    bool tagImages(const ImageList &images);
    bool tagImage(const std::shared_ptr<IVImage> &image) { return tagImages({image}); }
    bool detagImage(const std::shared_ptr<IVImage> &image) { return m_images.removeOne(image); }
    void clearTagging() { m_images.clear(); }

    bool isImageTagged(const std::shared_ptr<IVImage> &image) const { return m_images.contains(image); }
    std::shared_ptr<IVImage> taggedImage() const { return m_images.value(m_images.size() - 1); } // the last
    ImageList taggedImages() const { return m_images; }

private:
    ImageList m_images;
};
