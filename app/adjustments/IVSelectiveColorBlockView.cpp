#include "IVSelectiveColorBlockView.h"

#include "GradientSlider.h"
#include "IVSLFilterSlider.h"
#include "IVSelectiveColor.h"
#include "NumberField.h"
#include "text.h"

IVSelectiveColorBlockView::IVSelectiveColorBlockView(const QString &prefix)
    : IVFilterBlockView("Selective Color", prefix, Filters::Group::SelectiveColor)
    , m_swatches(new IVSelectiveColor)
    , m_hue(makeSlider(text("Hue:"), &Filters::Shift::hue))
    , m_saturation(makeSlider(text("Saturation:"), &Filters::Shift::saturation))
    , m_brightness(makeSlider(text("Brightness:"), &Filters::Shift::lightness))
{
    addControls({new IVSLControl(m_swatches), m_hue, m_saturation, m_brightness});
    connect(m_swatches, &IVSelectiveColor::didSelectColor, this, &IVSelectiveColorBlockView::didSelectColor);
    didSelectColor();
}

IVSLFilterSlider *IVSelectiveColorBlockView::makeSlider(const QString &title, double Filters::Shift::*part)
{
    auto *slider = new IVSLFilterSlider(title, -100, 100, 0);
    observe(slider->slider());
    observe(slider->field());
    connect(slider, &IVSLFilterSlider::valueChanged, this, [this, part](double number) {
        adjust([&](Filters &filters) {
            Filters::Shift shift = filters.shift(selectedColor());
            shift.*part = number;
            filters.setShift(selectedColor(), shift);
        });
    });
    return slider;
}

IVImageStandardFilters::ColorFamily IVSelectiveColorBlockView::selectedColor() const
{
    return Filters::ColorFamily(m_swatches->selectedButton());
}

void IVSelectiveColorBlockView::didSelectColor()
{
    const int index = m_swatches->selectedButton();
    const QColor color = m_swatches->colorFor(index);
    const auto shade = [&](int saturation, int value) {
        return QColor::fromHsv(color.hue(), saturation, value);
    };
    m_hue->slider()->setTrackGradient(
        {{0, m_swatches->colorFor(index - 1)}, {0.5, color}, {1, m_swatches->colorFor(index + 1)}});
    m_saturation->slider()->setTrackGradient({{0, shade(0, color.value())}, {1, color}});
    m_brightness->slider()->setTrackGradient({{0, shade(255, 128)}, {0.5, color}, {1, shade(128, 255)}});
    reloadData();
}

void IVSelectiveColorBlockView::showFilters(const Filters &filters)
{
    const Filters::Shift &shift = filters.shift(selectedColor());
    m_hue->setValue(shift.hue);
    m_saturation->setValue(shift.saturation);
    m_brightness->setValue(shift.lightness);
}

void IVSelectiveColorBlockView::setDefaults(Filters &filters) const
{
    for (int i = 0; i < Filters::ColorFamilyCount; ++i)
        filters.setShift(Filters::ColorFamily(i), {});
}
