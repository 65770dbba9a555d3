#include "SliderBlockView.h"

#include "GradientSlider.h"
#include "IVSLFilterSlider.h"
#include "NumberField.h"
#include "text.h"

namespace {

using FilterGroup = IVImageStandardFilters::Group;
using FilterValue = IVImageStandardFilters::Value;

constexpr QColor trackGrey(int percent)
{
    return {255 * percent / 100, 255 * percent / 100, 255 * percent / 100};
}

constexpr struct {
    FilterGroup group;
    FilterValue value;
    const char *title;
    double min;
    double max;
    int digits;
    QColor from = trackGrey(50); // of the track, which shows where the picture goes
    QColor to = trackGrey(50);
} sliderRows[] = {
    {FilterGroup::Basic, FilterValue::Temperature, "Temperature:", 2500, 15000, 0, {255, 255, 0},
        {128, 0, 255}},
    {FilterGroup::Basic, FilterValue::Tint, "Tint:", -100, 100, 0, {255, 0, 0}, {0, 255, 255}},
    {FilterGroup::Basic, FilterValue::Exposure, "Exposure:", -4, 4, 2, trackGrey(30), trackGrey(80)},
    {FilterGroup::Basic, FilterValue::Sharpen, "Definition:", 0, 1, 2},
    {FilterGroup::Basic, FilterValue::Vibrance, "Vibrance:", -1, 1, 2},
    {FilterGroup::Basic, FilterValue::Saturation, "Saturation:", 0, 2, 2},
    {FilterGroup::Basic, FilterValue::Brightness, "Brightness:", -0.5, 0.5, 2, trackGrey(50), trackGrey(90)},
    {FilterGroup::Basic, FilterValue::Contrast, "Contrast:", -1, 1, 2, trackGrey(90), trackGrey(40)},
    {FilterGroup::HighlightShadow, FilterValue::Highlight, "Highlight:", -100, 100, 2, trackGrey(90),
        trackGrey(60)},
    {FilterGroup::HighlightShadow, FilterValue::Shadow, "Shadow:", -100, 100, 2, trackGrey(50),
        trackGrey(80)},
    {FilterGroup::HighlightShadow, FilterValue::White, "White:", -100, 100, 2, trackGrey(50), trackGrey(80)},
    {FilterGroup::HighlightShadow, FilterValue::Black, "Black:", -100, 100, 2, trackGrey(50), trackGrey(80)},
    {FilterGroup::BW, FilterValue::BWRed, "Red:", 0, 100, 2, trackGrey(0), {255, 0, 0}},
    {FilterGroup::BW, FilterValue::BWGreen, "Green:", 0, 100, 2, trackGrey(0), {0, 255, 0}},
    {FilterGroup::BW, FilterValue::BWBlue, "Blue:", 0, 100, 2, trackGrey(0), {0, 0, 255}},
    {FilterGroup::Sepia, FilterValue::SepiaIntensity, "Intensity:", 0, 1, 2, trackGrey(0), {180, 102, 0}},
    {FilterGroup::Vignette, FilterValue::VignetteAmount, "Amount:", -100, 100, 2},
    {FilterGroup::Vignette, FilterValue::VignetteRadius, "Radius:", 0, 100, 2},
    {FilterGroup::Vignette, FilterValue::VignetteFeather, "Feather:", 0, 100, 2},
    {FilterGroup::FilmGrain, FilterValue::FilmGrainIntensity, "Intensity:", 0, 1, 2},
    {FilterGroup::FilmGrain, FilterValue::FilmGrainSize, "Grain Size:", 0, 1, 2},
};

// What a block begins with that is switched on while its strength is 0.
constexpr struct {
    FilterValue value;
    FilterValue strength;
    double number;
} visibleValues[] = {
    {FilterValue::SepiaIntensity, FilterValue::SepiaIntensity, 0.8},
    {FilterValue::VignetteAmount, FilterValue::VignetteAmount, 50},
    {FilterValue::FilmGrainIntensity, FilterValue::FilmGrainIntensity, 0.8},
    {FilterValue::FilmGrainSize, FilterValue::FilmGrainIntensity, 0.8},
};

} // namespace

SliderBlockView::SliderBlockView(const QString &title, const QString &prefix, Filters::Group group)
    : IVFilterBlockView(title, prefix, group)
{
    QList<IVSLControl *> controls;
    for (const auto &row : sliderRows) {
        if (row.group != group)
            continue;
        auto *slider = new IVSLFilterSlider(
            text(row.title), row.min, row.max, Filters::neutralValue(row.value), row.digits);
        slider->slider()->setTrackGradient({{0, row.from}, {1, row.to}});
        observe(slider->slider());
        observe(slider->field());
        connect(slider, &IVSLFilterSlider::valueChanged, this, [this, value = row.value](double number) {
            adjust([&](Filters &filters) { filters.setValue(value, number); });
        });
        m_sliders[row.value] = slider;
        controls.append(slider);
    }
    addControls(controls);
}

void SliderBlockView::showFilters(const Filters &filters)
{
    for (const auto &[value, slider] : m_sliders)
        slider->setValue(filters.value(value));
}

void SliderBlockView::makeVisible(Filters &filters) const
{
    const Filters before = filters;
    for (const auto &[value, strength, number] : visibleValues) {
        if (m_sliders.contains(value) && before.value(value) == 0 && before.value(strength) == 0)
            filters.setValue(value, number);
    }
}

void SliderBlockView::setDefaults(Filters &filters) const
{
    for (const auto &[value, slider] : m_sliders)
        filters.setValue(value, Filters::neutralValue(value));
}
