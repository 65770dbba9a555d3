#pragma once

#include <cstdlib>
#include <memory>
#include <string_view>

#include <QGuiApplication>

#include <xcb/xcb.h>

// What talking to the X11 server takes, beside what Qt does.
namespace x11 {

// Qt's own; null under Wayland.
inline xcb_connection_t *connection()
{
    const auto *application = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return application ? application->connection() : nullptr;
}

template <typename Reply> auto owned(Reply *reply)
{
    return std::unique_ptr<Reply, decltype(&std::free)>(reply, std::free);
}

inline xcb_atom_t atom(xcb_connection_t *connection, std::string_view name)
{
    const auto reply = owned(xcb_intern_atom_reply(
        connection, xcb_intern_atom(connection, false, name.size(), name.data()), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

} // namespace x11
