#pragma once

#include <QObject>
#include <QPointer>

class QWindow;

// Under Wayland, Qt gives the pointer the shape that any window has set last, covered ones included. As long
// as this lives, the window that the pointer is in decides.
class PointerShape : public QObject {
public:
    PointerShape();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    QPointer<QWindow> m_window; // that the pointer is in
};
