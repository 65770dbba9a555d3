#pragma once

#include "KXWindowController.h"

// A window beside the main ones, which Escape closes.
class KXWindow : public KXWindowController {
    Q_OBJECT

public:
    explicit KXWindow(QWidget *parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
