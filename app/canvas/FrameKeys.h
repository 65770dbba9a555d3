#pragma once

#include <QList>
#include <QObject>
#include <QPoint>

class CanvasTools;
class QShortcut;
class QWidget;

// The selection by keyboard, anywhere in a widget's window: the arrows move it with Control, size it at the
// right and bottom with Shift, and at the left and top with both. Alone they go on stepping through pictures.
class FrameKeys : public QObject {
public:
    FrameKeys(CanvasTools &tools, QWidget &widget);

    void setEnabled(bool enabled);

private:
    void nudge(QPoint direction, Qt::Edges handle);

    CanvasTools &m_tools;
    QList<QShortcut *> m_shortcuts;
};
