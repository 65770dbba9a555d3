#include "IVExposureBlockView.h"

#include "IVSLFilterSlider.h"
#include "IVWhiteBalanceFilter.h"
#include "sRGB.h"
#include "text.h"

IVExposureBlockView::IVExposureBlockView(const QString &prefix)
    : SliderBlockView("Basic", prefix, Filters::Group::Basic)
{
    placeBeforeTitle(
        makePickerButton(text("Pick a color that should be neutral")), slider(Filters::Value::Tint));
}

void IVExposureBlockView::selectedPixelColor(const PickedColor &picked)
{
    const QColor &color = picked.unadjusted;
    if (color.value() == 0) // black tells nothing about the light
        return;
    const IVWhiteBalanceFilter::Setting setting = IVWhiteBalanceFilter::neutralizing(
        {decodedSRGB(color.redF()), decodedSRGB(color.greenF()), decodedSRGB(color.blueF())});
    adjust([&](Filters &filters) {
        filters.setValue(Filters::Value::Temperature, setting.temperature);
        filters.setValue(Filters::Value::Tint, setting.tint);
    });
}

// The switch of the whole stays as it is.
void IVExposureBlockView::revert(Filters &filters) const
{
    using enum Filters::Group;
    setDefaults(filters);
    for (const Filters::Group part : {WB, Exposure, ColorControls, Sharpen, Vibrance})
        filters.setEnabled(part, false);
}
