#pragma once

#include <cstdint>
#include <functional>

#include <QAbstractNativeEventFilter>
#include <QByteArray>

// The ICC profile that the desktop gives the screen under X11, which converts no colours itself. It is told
// at once and whenever it changes; empty where there is none.
class ScreenProfile : public QAbstractNativeEventFilter {
public:
    explicit ScreenProfile(std::function<void(const QByteArray &profile)> follow);

private:
    void read() const;
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *result) override;

    const std::function<void(const QByteArray &profile)> m_follow;
    uint32_t m_root = 0; // the window that has it as a property
    uint32_t m_property = 0;
};
