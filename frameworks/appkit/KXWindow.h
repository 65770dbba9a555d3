#pragma once

#include <QMainWindow>

// A window that Escape closes.
class KXWindow : public QMainWindow {
    Q_OBJECT

public:
    using QMainWindow::QMainWindow;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
