#pragma once

#include "CameraItem.h"
#include "IVImage.h"

#include <fstream>

// A camera's file, which is one of the test's.
struct CameraShot : CameraItem {
    explicit CameraShot(std::filesystem::path file)
        : file(std::move(file))
    {
    }

    qint64 size() const override { return qint64(std::filesystem::file_size(file)); }
    QDateTime date() const override { return {{2020, 1, 2}, {3, 4}}; }
    Preview preview(const std::stop_token &) const override { return {}; }
    void download(const std::filesystem::path &copy, const std::stop_token &, const Progress &) const override
    {
        // Where a card knows no rights, copy_file() fails.
        std::ofstream(copy, std::ios::binary) << std::ifstream(file, std::ios::binary).rdbuf();
    }
    bool wasThere(std::chrono::steady_clock::time_point, const std::stop_token &) const override
    {
        return exists(file);
    }

    const std::filesystem::path file;
};

inline std::shared_ptr<IVImage> imageOnCamera(const std::filesystem::path &file)
{
    return std::make_shared<IVImage>(KXFSRef::fsRefForFile("/Devices/Camera" / file.filename(), {.inode = 1}),
        std::make_shared<CameraShot>(file));
}
