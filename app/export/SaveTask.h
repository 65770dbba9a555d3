#pragma once

#include "FileTask.h"
#include "IVImage.h"
#include "SaveSettings.h"

// Saves one picture, and is heard of only when that fails.
class SaveTask : public FileTask {
public:
    SaveTask(
        std::shared_ptr<IVImage> image, std::filesystem::path file, SaveSettings settings, bool replaces);

private:
    Outcome process(size_t item, const std::stop_token &stop) override;
    QString nameOf(size_t item) const override;
    Paths filesOf(size_t) const override { return {m_image->path()}; }
    Path target() const override { return m_file; }

    const std::shared_ptr<IVImage> m_image;
    const std::shared_ptr<const Picture> m_picture; // if it is loaded, it stays so
    const std::filesystem::path m_file;
    const SaveSettings m_settings;
    const bool m_replaces;
};
