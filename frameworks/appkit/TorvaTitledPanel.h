#pragma once

#include <optional>

#include "TorvaPanel.h"

class QAbstractAnimation;
class QToolButton;

// A floating panel that shows its window title in a bar, and that the user moves by its background. With a
// QSizeGrip among its content, the user resizes it too.
class TorvaTitledPanel : public TorvaPanel {
public:
    static constexpr int barHeight = 19;

    explicit TorvaTitledPanel(QWidget *window);

    // Whether the bar has a button that hides the panel.
    void setClosable(bool isClosable);

    // Shows the panel. Three seconds after the last call it fades away.
    void resetFadeOutTimer();

private:
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

    QWidget *const m_bar;
    QToolButton *const m_close;
    QAbstractAnimation *m_fadeOut = nullptr;
    std::optional<QPoint> m_heldAt;
};
