#pragma once

#include "TorvaPanel.h"

#include <QTimer>
#include <QVariantAnimation>

// A panel that slides in over a full screen from the middle of one edge, and out again once the pointer has
// left it.
class FullscreenAccessoryController : public TorvaPanel {
    Q_OBJECT
public:
    FullscreenAccessoryController(Qt::Edge edge, QWidget *window);

    // The pointer, in points of the window, and whether it is where it calls the panel.
    void followPointer(QPoint point, bool isCalled);

protected:
    virtual QSize sizeIn(QSize window) const = 0;

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void slide(bool in);
    void moveOut();
    void place();

    const Qt::Edge m_edge;
    bool m_isMovedIn = false; // or on its way
    double m_shown = 0; // the part of it that is in sight
    QVariantAnimation m_sliding;
    QTimer m_farewell;
};
