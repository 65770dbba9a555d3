#pragma once

#include "BatchTargets.h"
#include "FileTask.h"
#include "IVImage.h"
#include "SaveSettings.h"

// Saves one picture, as one step of undo, and is heard of only when that fails.
class SaveTask : public FileTask {
public:
    // Starts the task. Main thread.
    static void save(const std::shared_ptr<IVImage> &image, const std::filesystem::path &file,
        const SaveSettings &settings, bool replaces);

private:
    SaveTask(
        std::shared_ptr<IVImage> image, std::filesystem::path file, SaveSettings settings, bool replaces);
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &) override { m_room.finish(); }
    QString nameOf(size_t item) const override;
    Paths filesOf(size_t) const override { return {m_image->path()}; }
    Path target() const override { return m_file; }

    const std::shared_ptr<IVImage> m_image;
    const std::shared_ptr<const Picture> m_picture; // if it is loaded, it stays so
    const std::filesystem::path m_file;
    const SaveSettings m_settings;
    const bool m_replaces;
    BatchTargets m_room{1};
};
