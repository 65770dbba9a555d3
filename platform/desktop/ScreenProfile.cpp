#include "ScreenProfile.h"

#include "x11.h"

#include <utility>

namespace {

constexpr uint32_t largestProfile = 16 << 20; // bytes

} // namespace

ScreenProfile::ScreenProfile(std::function<void(const QByteArray &profile)> follow)
    : m_follow(std::move(follow))
{
    xcb_connection_t *connection = x11::connection();
    if (!connection)
        return;
    m_root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    m_property = x11::atom(connection, "_ICC_PROFILE");
    qApp->installNativeEventFilter(this);
    read();
}

void ScreenProfile::read() const
{
    xcb_connection_t *connection = x11::connection();
    const auto reply = x11::owned(xcb_get_property_reply(connection,
        xcb_get_property(connection, false, m_root, m_property, XCB_ATOM_ANY, 0, largestProfile / 4),
        nullptr));
    m_follow(reply ? QByteArray(static_cast<const char *>(xcb_get_property_value(reply.get())),
                 xcb_get_property_value_length(reply.get()))
                   : QByteArray());
}

// Qt listens to the root window's properties for itself.
bool ScreenProfile::nativeEventFilter(const QByteArray &, void *message, qintptr *)
{
    const auto *event = static_cast<const xcb_property_notify_event_t *>(message);
    constexpr uint8_t isSent = 0x80;
    if ((event->response_type & ~isSent) == XCB_PROPERTY_NOTIFY && event->window == m_root
        && event->atom == m_property)
        read();
    return false;
}
