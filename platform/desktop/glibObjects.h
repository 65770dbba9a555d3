#pragma once

#include <memory>
#include <stdexcept>
#include <string>

#include <glib-object.h>

// GLib's objects and errors in the ways of C++.

struct GObjectUnref {
    void operator()(gpointer object) const { g_object_unref(object); }
};
template <typename T> using ObjectPtr = std::unique_ptr<T, GObjectUnref>;

// Frees the error, if there is one, and throws its message as a std::runtime_error.
inline void throwIfSet(GError *error)
{
    if (!error)
        return;
    const std::string message = error->message;
    g_error_free(error);
    throw std::runtime_error(message);
}
