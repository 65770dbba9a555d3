#pragma once

#include "TorvaPanel.h"

class KXProgressIndicator;

// A dark plate with a turning wheel, in the middle of its parent, for what takes a while.
class IVLoadingView : public TorvaPanel {
    Q_OBJECT
public:
    explicit IVLoadingView(QWidget *parent);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void center();
};
