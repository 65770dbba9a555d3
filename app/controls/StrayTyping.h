#pragma once

#include <QEvent>

// A picture may go while somebody types about it. What follows without a pause isn't meant for the next one.
class StrayTyping {
public:
    void pictureHasGone() { m_isStray = true; }
    // To be asked about every key of the fields.
    bool has(const QEvent &event);

private:
    bool m_isStray = false;
    quint64 m_lastKey = 0; // milliseconds, as keys tell them
};

// A key that changes a text. No command, and none that leaves the field.
bool isTyping(const QEvent &event);
