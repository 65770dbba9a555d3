/*
 * Presents a decoded library image as a Picture. The image is set once and only read; what changes
 * is the map of converted layers, which the const method pixels() fills under the mutex.
 */
#pragma once

#include "IVColorSpace.h"
#include "LayerPixels.h"
#include "Picture.h"

#include <map>
#include <mutex>

namespace KXImageIO {
class Frame;
}

// A picture that the image library decodes.
class LibraryPicture : public Picture {
public:
    explicit LibraryPicture(std::shared_ptr<const KXImageIO::Image> image);

    int numberOfFrames() const override;
    bool lacksFrames() const override;
    QSize frameSize(int frame) const override;
    int frameOrientation(int frame) const override;
    bool isComplete() const override;
    std::shared_ptr<const PixelSource> pixels(int frame, QSize wanted) const override;
    bool animates() const override;
    double delay(int frame) const override;
    std::shared_ptr<const KXImageIO::Image> kxImage() const override { return m_image; }
    std::shared_ptr<const KXImageIO::Metadata> metadata() const override;

private:
    std::shared_ptr<KXImageIO::Frame> frameAt(int frame) const;

    const std::shared_ptr<const KXImageIO::Image> m_image;
    mutable std::mutex m_mutex;
    // Callers of pixels() hold pointers into this map, so an entry must stay as long as the
    // picture does.
    mutable std::map<const KXImageIO::Layer *, LayerPixels> m_pixels; // those that were drawn
};
