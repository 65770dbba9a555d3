#pragma once

#include <QAbstractSlider>

// The white line of a movie's controls, whose knob goes where the pointer is pressed. It tells that by
// sliderMoved.
class IVPlayerScrubberView : public QAbstractSlider {
    Q_OBJECT
public:
    explicit IVPlayerScrubberView(QWidget *parent = nullptr);

private:
    QRectF track() const;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *) override { }
};
