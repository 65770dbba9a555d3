#pragma once

#include "KXWindowController.h"

#include <QPointer>

class IVAdjustementsSidebarViewController;
class IVSidebarViewController;

// The adjustments in a floating window. They are those of the browser or viewer that was in front last.
class ImageCorrectionInspectorWindowController : public KXWindowController {
    Q_OBJECT

public:
    ImageCorrectionInspectorWindowController();

private:
    void followActiveWindow();
    void showMasterImage();
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;

    QPointer<IVSidebarViewController> m_inspector; // of that window
    QPointer<IVAdjustementsSidebarViewController> m_pane;
};
