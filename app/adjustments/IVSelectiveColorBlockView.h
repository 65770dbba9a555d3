#pragma once

#include "IVFilterBlockView.h"

class IVSLFilterSlider;
class IVSelectiveColor;

// Shifts hue, saturation and brightness of one family of colours at a time.
class IVSelectiveColorBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    explicit IVSelectiveColorBlockView(const QString &prefix);

private:
    IVSLFilterSlider *makeSlider(const QString &title, double Filters::Shift::*part);
    Filters::ColorFamily selectedColor() const;
    void didSelectColor();
    void showFilters(const Filters &filters) override;
    void setDefaults(Filters &filters) const override;

    IVSelectiveColor *const m_swatches;
    IVSLFilterSlider *const m_hue;
    IVSLFilterSlider *const m_saturation;
    IVSLFilterSlider *const m_brightness;
};
