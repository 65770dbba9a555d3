#include "IVExposureBlockView.h"

#include "IVSLFilterSlider.h"
#include "IVWhiteBalanceFilter.h"
#include "sRGB.h"
#include "text.h"
#include "theme.h"

#include <QToolButton>

IVExposureBlockView::IVExposureBlockView(const QString &prefix)
    : SliderBlockView("Basic", prefix, Filters::Group::Basic)
{
    // In the room that the short title leaves, so that the columns stay as they are.
    QToolButton *picker = makePickerButton(text("Pick a color that should be neutral"));
    picker->setParent(slider(Filters::Value::Tint));
    picker->move(look::spacing, 2);
}

void IVExposureBlockView::selectedPixelColor(const QColor &color)
{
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
