#pragma once

#include "KXFileOperation.h"
#include "KXWindow.h"

#include <QTimer>

class QLabel;
class QVBoxLayout;

// Shows how far the tasks with files are, each of which can be stopped, and what others couldn't do.
class FileActivityWindow : public KXWindow {
    Q_OBJECT
public:
    explicit FileActivityWindow(KXFileOperation &operations);

private:
    class Row;

    void showTasks();
    void showReports();

    KXFileOperation &m_operations;
    QVBoxLayout *const m_column;
    std::map<KXFileOperation::TaskPtr, Row *> m_rows;
    QVBoxLayout *const m_reports;
    QLabel *const m_summary;
    QTimer m_update;
};
