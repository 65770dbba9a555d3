#pragma once

#include "KXFileOperation.h"
#include "KXWindow.h"

#include <QTimer>

class QLabel;
class QVBoxLayout;

// Shows how far the tasks with files are. Each can be stopped.
class FileActivityWindow : public KXWindow {
    Q_OBJECT
public:
    explicit FileActivityWindow(KXFileOperation &operations);

private:
    class Row;

    void showTasks();

    KXFileOperation &m_operations;
    QVBoxLayout *const m_column;
    std::map<KXFileOperation::TaskPtr, Row *> m_rows;
    QLabel *const m_summary;
    QTimer m_update;
};
