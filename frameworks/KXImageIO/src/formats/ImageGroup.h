#pragma once

#include "FrameContainer.h"
#include "KXRect.h"

#include <filesystem>
#include <memory>
#include <mutex>
#include <string>

namespace KXImageIO {

class ImageContainer;

// The images of a path. The one that was loaded last tells for all what is known of it.
class ImageGroup {
public:
    ImageGroup() = default;
    ImageGroup(const ImageGroup &) = delete;
    ImageGroup &operator=(const ImageGroup &) = delete;
    ~ImageGroup();

    // The living group of the path, or a new one. An empty path, a picture in memory, has a group of its own.
    static std::shared_ptr<ImageGroup> forPath(const std::filesystem::path &path);

    void setLatest(const std::shared_ptr<const ImageContainer> &image);
    // None before the first load, and when that image is gone.
    std::shared_ptr<const ImageContainer> latest() const;
    // 0 x 0 without one. Oriented: as the picture is shown.
    KXSize getSize(bool oriented) const;

private:
    std::string m_path; // the key under which others find it
    mutable std::mutex m_mutex;
    std::weak_ptr<const ImageContainer> m_latest;
};

} // namespace KXImageIO
