#include "IVSelectionTaggingController.h"

bool IVSelectionTaggingController::tagImages(const ImageList &images)
{
    const qsizetype before = m_images.size();
    for (const auto &image : images) {
        if (image && !isImageTagged(image))
            m_images.append(image);
    }
    return m_images.size() > before;
}
