#pragma once

#include "SharedObject.h"

#include <QObject>

class QWidget;

// A picture may go while somebody types about it. What follows without a pause is meant for nothing that
// comes in its place: no other picture, and no command of the window behind.
class StrayTyping : public QObject, public SharedObject<StrayTyping> {
    Q_OBJECT
public:
    StrayTyping();

    // To be told by a pane that shows something else now, or closes, though nobody wanted that.
    void pictureHasGone(const QWidget &pane);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    bool m_isStray = false;
    quint64 m_lastKey = 0; // milliseconds, as keys tell them
};

// A key that changes a text. No command, and none that leaves the field.
bool isTyping(const QEvent &event);
