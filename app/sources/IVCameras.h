#pragma once

#include "CameraDevice.h"
#include "IVSpecialDirectory.h"

#include <map>

#include <QTimer>

struct Volume;
struct udev_monitor;
class CameraCard;
class IVCamera;
class QSocketNotifier;

// The heading of the connected cameras and of the volumes that cameras have used. It looks for them when the
// system tells of a change on USB, and whenever the root of the folders is refreshed, as it is when a volume
// comes or goes.
class IVCameras : public IVSpecialDirectory {
public:
    // Adds it to the root.
    static std::shared_ptr<IVCameras> cameras(IVDirectoryRoot &root);
    explicit IVCameras(IVDirectoryRoot &root);
    ~IVCameras() override;

    void refresh() override;

private:
    void listDirectories() override;
    void watchUsb();
    void detect();
    void setCameras(const std::vector<CameraDevice::Address> &addresses);
    void findCards();
    void setCard(const Volume &volume, const KXFSRef &folder);
    DirectoryList rows() const;

    std::vector<std::shared_ptr<IVCamera>> m_cameras;
    std::map<std::filesystem::path, std::shared_ptr<CameraCard>> m_cards; // by volume
    udev_monitor *m_monitor = nullptr;
    std::unique_ptr<QSocketNotifier> m_usbEvents;
    QTimer m_settling; // one device is told of many times
    std::stop_source m_detecting;
};
