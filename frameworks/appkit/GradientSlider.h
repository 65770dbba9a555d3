#pragma once

#include <QGradient>
#include <QSlider>

// A slider whose groove shows what its values do: from cold to warm, from dark to light.
class GradientSlider : public QSlider {
    Q_OBJECT

public:
    explicit GradientSlider(QWidget *parent = nullptr);

    // From the lowest value to the highest. Without colours the slider looks like any other.
    void setTrackGradient(const QGradientStops &colors);

private:
    void paintEvent(QPaintEvent *event) override;

    QGradientStops m_colors;
};
