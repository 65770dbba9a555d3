#pragma once

#include <QGuiApplication>
#include <QKeyEvent>

// The key released last. X11 repeats a held one as a release and a press of the same moment. Qt sees that
// only if both have arrived when it reads the first, and on a busy machine takes many repeats for new
// strokes.
class ReleasedKey {
public:
    ReleasedKey() = default;
    explicit ReleasedKey(const QKeyEvent &release)
        : m_code(release.nativeScanCode())
        , m_time(release.timestamp())
    {
    }

    // Under Wayland, Qt makes the repeats itself. There, keyboards on the screen tell no time, and while a
    // menu is open, some desktops give all keys the same.
    bool isRepeatedBy(const QKeyEvent &press) const
    {
        return m_code && press.nativeScanCode() == m_code && press.timestamp() == m_time
            && !QGuiApplication::platformName().startsWith("wayland");
    }

private:
    quint32 m_code = 0;
    quint64 m_time = 0;
};
