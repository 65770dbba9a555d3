#pragma once

#include "CameraDevice.h"
#include "IVSpecialDirectory.h"

#include <QTimer>

struct udev_monitor;
class QSocketNotifier;

// The heading of the connected cameras. It looks for them when the system tells of a change on USB.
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

    udev_monitor *m_monitor = nullptr;
    std::unique_ptr<QSocketNotifier> m_usbEvents;
    QTimer m_settling; // one device is told of many times
    std::stop_source m_detecting;
};
