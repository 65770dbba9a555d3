#pragma once

#include "IVUndoManager.h"

#include <QObject>

// Makes one step of undo of all that a control changes while a button or a key is held.
class UndoGesture : public QObject {
public:
    void observe(QWidget *control);
    // For IVUndoManager::change.
    int id() const { return m_id; }
    void end();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    int m_id = IVUndoManager::NoGesture;
};
