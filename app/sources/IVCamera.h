#pragma once

#include "CameraDevice.h"
#include "IVDirectory.h"

#include <map>
#include <stop_token>

class FileTask;

// The row of a connected camera, whose images are the files on it. The device is opened when they are first
// shown.
class IVCamera : public IVDirectory {
public:
    // The name is a plain part of a path.
    IVCamera(IVDirectoryRoot &root, const std::filesystem::path &heading, const QString &name,
        const CameraDevice::Address &address);
    ~IVCamera() override;

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return QString::fromStdString(m_path.filename()); }
    QIcon icon() const override;
    bool isLeaf() const override { return true; }
    bool isDevice() const override { return true; }
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    void refresh() override;

    const CameraDevice::Address &address() const { return m_address; }
    // A task that deletes files for good. Asking the user and adding it is the caller's business.
    std::shared_ptr<FileTask> taskToDelete(const ImageList &images);
    void unplugged();

private:
    void scanBegan() override;
    void scanEnded() override;
    void setFiles(const std::vector<CameraDevice::File> &files);
    std::shared_ptr<IVImage> imageOf(const CameraDevice::File &file) const;

    const std::filesystem::path m_path;
    const CameraDevice::Address m_address;
    const std::shared_ptr<CameraDevice> m_device;
    std::map<CameraDevice::File, std::shared_ptr<IVImage>> m_shown;
    std::stop_source m_listing;
    QStringList m_told; // why it can't be read
    bool m_isUnplugged = false;
};
