#pragma once

#include "WheelSteps.h"

#include <functional>

#include <QObject>

class KXWindowController;
class QKeyEvent;

// Turns the keys and the wheel that a viewer's canvas has no use for into commands of its window.
class ViewerInput : public QObject {
    Q_OBJECT
public:
    ViewerInput(KXWindowController &window, QWidget &canvas);

    // While the image asked for is not on screen yet, a key that is held waits: who holds it sees every
    // image.
    std::function<bool()> isBehind;

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool keyPressed(const QKeyEvent &event);
    void wheelTurned(const QWheelEvent &event);
    void run(const QString &command);

    KXWindowController &m_window;
    QWidget &m_canvas;
    WheelSteps m_wheel;
    quint64 m_lastTurn = 0; // of the wheel, to another image; milliseconds
    quint64 m_firstTurn = 0; // of those that followed each other closely
};
