#pragma once

#include <QWidget>

class KXProgressIndicator;

// A dark plate with a turning wheel, in the middle of its parent, for what takes a while.
class IVLoadingView : public QWidget {
    Q_OBJECT
public:
    explicit IVLoadingView(QWidget *parent);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void center();
};
