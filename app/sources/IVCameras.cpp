#include "IVCameras.h"

#include "IVCamera.h"
#include "IVDirectoryRoot.h"
#include "text.h"

#include <libudev.h>

#include <QSocketNotifier>

namespace {

constexpr std::chrono::milliseconds usbSettlingTime{500};

// The second camera of a model gets a number.
QString freeCameraName(const std::string &model, const IVDirectory::DirectoryList &rows)
{
    QString plain = QString::fromStdString(model).replace('/', ':').trimmed();
    if (plain.isEmpty() || plain.startsWith('.'))
        plain = text("No name");
    QString name = plain;
    for (int number = 2; std::ranges::find(rows, name, &IVDirectory::name) != rows.end(); ++number)
        name = plain + ' ' + QString::number(number);
    return name;
}

} // namespace

std::shared_ptr<IVCameras> IVCameras::cameras(IVDirectoryRoot &root)
{
    const auto heading = std::make_shared<IVCameras>(root);
    root.addHeading(heading);
    return heading;
}

IVCameras::IVCameras(IVDirectoryRoot &root)
    : IVSpecialDirectory(root, "/Devices", text("Devices"))
{
    m_settling.setSingleShot(true);
    m_settling.setInterval(usbSettlingTime);
    connect(&m_settling, &QTimer::timeout, this, &IVCameras::detect);
}

IVCameras::~IVCameras()
{
    m_detecting.request_stop();
    m_usbEvents.reset();
    udev_monitor_unref(m_monitor);
}

void IVCameras::listDirectories()
{
    watchUsb();
    detect();
}

void IVCameras::refresh()
{
    if (wantsDirectories())
        detect();
    for (const auto &camera : listedDirectories())
        camera->refresh();
}

// Where the system tells nothing, Refresh finds them.
void IVCameras::watchUsb()
{
    udev *library = udev_new();
    m_monitor = udev_monitor_new_from_netlink(library, "udev");
    udev_unref(library);
    if (!m_monitor || udev_monitor_filter_add_match_subsystem_devtype(m_monitor, "usb", "usb_device") < 0
        || udev_monitor_enable_receiving(m_monitor) < 0)
        return;
    m_usbEvents = std::make_unique<QSocketNotifier>(udev_monitor_get_fd(m_monitor), QSocketNotifier::Read);
    connect(m_usbEvents.get(), &QSocketNotifier::activated, this, [this] {
        while (udev_device *device = udev_monitor_receive_device(m_monitor))
            udev_device_unref(device);
        m_settling.start();
    });
}

void IVCameras::detect()
{
    m_detecting.request_stop();
    m_detecting = root().ask(path(), this, &CameraDevice::connected,
        [this](const std::vector<CameraDevice::Address> &addresses) { setCameras(addresses); });
}

void IVCameras::setCameras(const std::vector<CameraDevice::Address> &addresses)
{
    std::vector<CameraDevice::Address> found = addresses;
    DirectoryList rows;
    for (const auto &row : DirectoryList(listedDirectories())) {
        auto &camera = static_cast<IVCamera &>(*row);
        if (std::erase(found, camera.address()))
            rows.append(row);
        else
            camera.unplugged();
    }
    for (const CameraDevice::Address &address : found)
        rows.append(std::make_shared<IVCamera>(root(), path(), freeCameraName(address.model, rows), address));
    setDirectories(rows);
}
