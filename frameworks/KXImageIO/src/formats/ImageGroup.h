#pragma once

#include "FrameContainer.h"
#include "KXRect.h"

#include <filesystem>
#include <memory>
#include <mutex>
#include <string>

namespace KXImageIO {

class ImageContainer;

// What is known of a path from the latest load of any image that is open on it.
class ImageGroup {
public:
    ImageGroup() = default;
    ImageGroup(const ImageGroup &) = delete;
    ImageGroup &operator=(const ImageGroup &) = delete;
    ~ImageGroup();

    // The living group of the path, or a new one. An empty path, a picture in memory, has a group of its own.
    static std::shared_ptr<ImageGroup> forPath(const std::filesystem::path &path);

    // Copies what the image has learned.
    void update(const ImageContainer &image);

    const Metadata &metadata() const { return m_metadata; }
    // 0 x 0 before the first load. Oriented: as the picture is shown.
    KXSize getSize(bool oriented) const;

private:
    std::string m_path; // the key under which others find it
    Metadata m_metadata;
    mutable std::mutex m_mutex;
    KXSize m_size;
};

} // namespace KXImageIO
