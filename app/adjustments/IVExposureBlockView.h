#pragma once

#include "SliderBlockView.h"

// The Basic block: its sliders, and the picker that finds the white balance.
class IVExposureBlockView : public SliderBlockView {
    Q_OBJECT

public:
    explicit IVExposureBlockView(const QString &prefix);

    void selectedPixelColor(const PickedColor &color) override;

private:
    void revert(Filters &filters) const override;
};
