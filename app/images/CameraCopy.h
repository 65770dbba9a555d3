#pragma once

#include "CameraItem.h"
#include "UnfinishedItem.h"

// A file of a camera on the disk, for those who can't read it from the device. It goes with this object.
class CameraCopy {
public:
    // Waits for the device, and throws what failed, also after a stop.
    CameraCopy(
        const CameraItem &item, const std::filesystem::path &name, const std::stop_token &stop,
        const CameraItem::Progress &progress = [](double) {});

    const std::filesystem::path &path() const { return m_path; }

private:
    const UnfinishedItem m_folder;
    const std::filesystem::path m_path; // with the name, which tells the format
};
