#pragma once

#include "FullscreenAccessoryController.h"

class KXColorMenuView;
class KXViewerWindowController;
class QToolButton;
class RateView;

// The panel at the bottom of a full screen: steps, plays and leaves; flags, rates and labels the image.
class FullscreenControls : public FullscreenAccessoryController {
    Q_OBJECT
public:
    explicit FullscreenControls(KXViewerWindowController &window);

private:
    QSize sizeIn(QSize) const override { return sizeHint(); }
    QToolButton *addButton(const QString &command, const QString &iconName, const QString &toolTip);
    void showState();

    KXViewerWindowController &m_window;
    QList<QToolButton *> m_buttons; // named after their commands
    QToolButton *m_playButton = nullptr;
    QToolButton *m_flagButton = nullptr;
    RateView *const m_rateView;
    KXColorMenuView *const m_colors;
};
