#pragma once

#include "FileTask.h"
#include "IVImage.h"
#include "ShareSettings.h"

#include <filesystem>
#include <vector>

// Makes copies of pictures in the scratch folder and gives them to another program. Movies go as they are,
// and without a copy unless others could put something else in their place.
class HandOverTask : public FileTask {
public:
    // Called on the worker; throws what failed.
    using Receiver = std::function<void(const std::vector<std::filesystem::path> &files)>;

    HandOverTask(const ImageList &images, const ShareSettings &settings, Receiver receiver);

private:
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &stop) override;
    QString nameOf(size_t item) const override { return m_images[qsizetype(item)]->name(); }
    Paths filesOf(size_t item) const override { return {m_images[qsizetype(item)]->path()}; }
    QString summary(const QStringList &) const override { return {}; }

    const ImageList m_images;
    const ShareSettings m_settings;
    const Receiver m_receiver;
    std::filesystem::path m_folder; // for these copies alone, so that they keep their pictures' names
    std::vector<std::filesystem::path> m_files;
};
