#include "IVCameras.h"

#include "CameraCard.h"
#include "IVCamera.h"
#include "IVDirectoryRoot.h"
#include "VolumeTable.h"
#include "text.h"

#include <libudev.h>

#include <QSocketNotifier>

namespace {

constexpr std::chrono::milliseconds usbSettlingTime{500};

// The second camera of a model gets a number.
QString freeName(QString plain, const IVDirectory::DirectoryList &rows)
{
    plain = plain.replace('/', ':').trimmed();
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
    findCards();
}

void IVCameras::refresh()
{
    if (wantsDirectories()) {
        detect();
        findCards();
    }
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
    std::erase_if(m_cameras, [&](const auto &camera) {
        const bool isUnplugged = !std::erase(found, camera->address());
        if (isUnplugged)
            camera->unplugged();
        return isUnplugged;
    });
    for (const CameraDevice::Address &address : found) {
        const QString name = freeName(QString::fromStdString(address.model), rows());
        m_cameras.push_back(std::make_shared<IVCamera>(root(), path(), name, address));
    }
    setDirectories(rows());
}

// Each disk is asked for itself, since one may never answer.
void IVCameras::findCards()
{
    const std::vector<Volume> volumes = VolumeTable::shared().mountedVolumes();
    std::erase_if(m_cards, [&](const auto &card) {
        const bool isUnmounted = std::ranges::find(volumes, card.first, &Volume::path) == volumes.end();
        if (isUnmounted)
            card.second->refresh(); // a window may still show it
        return isUnmounted;
    });
    setDirectories(rows());
    for (const Volume &volume : volumes) {
        root().ask(volume.path, this, std::bind(&CameraCard::find, volume.path),
            [this, volume](const KXFSRef &folder) { setCard(volume, folder); });
    }
}

void IVCameras::setCard(const Volume &volume, const KXFSRef &folder)
{
    const auto known = m_cards.find(volume.path);
    const bool isKnown = known != m_cards.end() && known->second->volume() == folder;
    if (isKnown || VolumeTable::shared().volumeOf(volume.path) != volume)
        return;
    m_cards.erase(volume.path);
    if (folder) {
        const QString name = freeName(volume.name, rows());
        m_cards[volume.path] = std::make_shared<CameraCard>(root(), path(), name, folder);
    }
    setDirectories(rows());
}

IVDirectory::DirectoryList IVCameras::rows() const
{
    DirectoryList rows(m_cameras.begin(), m_cameras.end());
    for (const auto &[volume, card] : m_cards)
        rows.append(card);
    return rows;
}
