#pragma once

#include <QWidget>

// A dark, translucent panel that floats over a picture, as a part of its window. Owners lay out its content.
class TorvaPanel : public QWidget {
    Q_OBJECT

public:
    explicit TorvaPanel(QWidget *window);

private:
    void paintEvent(QPaintEvent *event) override;
};
