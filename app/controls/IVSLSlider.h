#pragma once

#include "IVSLControl.h"

class QSlider;

// A slider in a hundred steps, with labels below its ends.
class IVSLSlider : public IVSLControl {
    Q_OBJECT

public:
    IVSLSlider(const QString &title, const QString &minLabel, const QString &maxLabel, double min, double max,
        double value);

    double value() const;
    void setValue(double value);

private:
    QSlider *m_slider;
    double m_min;
    double m_max;
};
