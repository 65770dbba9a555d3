#include "FilterChain.h"

#include "IVBWFilter.h"
#include "IVBrightnessFilter.h"
#include "IVExposureFilter.h"
#include "IVFilmGrainFilter.h"
#include "IVHighlightShadowFilter.h"
#include "IVImageStandardFilters.h"
#include "IVLevelsFilter.h"
#include "IVSepiaFilter.h"
#include "IVToneCurveFilter.h"
#include "IVVibranceFilter.h"
#include "IVVignetteFilter.h"
#include "IVWhiteBalanceFilter.h"

using Value = IVImageStandardFilters::Value;
using Group = IVImageStandardFilters::Group;

namespace {

template <typename Filter, typename... Values>
void add(FilterChain::Filters &filters, const Values &...values)
{
    filters.push_back([filter = Filter(values...)](PixelSpan &pixels) { filter.apply(pixels); });
}

} // namespace

FilterChain::FilterChain(const RenderImage &image)
{
    if (!image.filters || image.filterKind == FilterKind::Unadjusted)
        return;
    const IVImageStandardFilters &settings = *image.filters;
    if (settings.isEnabled(Group::Basic))
        addBasic(settings, image.geometry.scale);
    if (settings.isEnabled(Group::HighlightShadow)) {
        add<IVHighlightShadowFilter>(afterSharpening, settings.value(Value::Highlight) / 100,
            settings.value(Value::Shadow) / 100, settings.value(Value::Black) / 100,
            settings.value(Value::White) / 100);
    }
    if (image.filterKind == FilterKind::BeforeLevels)
        return;
    if (settings.isEnabled(Group::Levels))
        add<IVLevelsFilter>(coded, settings);
    if (image.filterKind == FilterKind::BeforeCurve)
        return;
    addColors(settings, image.geometry.scale);
    addEffects(settings, image.geometry);
}

void FilterChain::addBasic(const IVImageStandardFilters &settings, double scale)
{
    const auto value = [&](Value value) { return settings.value(value); };
    if (settings.isEnabled(Group::WB))
        add<IVWhiteBalanceFilter>(beforeSharpening, value(Value::Temperature), value(Value::Tint));
    if (settings.isEnabled(Group::Exposure))
        add<IVExposureFilter>(beforeSharpening, value(Value::Exposure));
    if (settings.isEnabled(Group::ColorControls)) {
        add<IVBrightnessFilter>(
            beforeSharpening, value(Value::Brightness), value(Value::Saturation), value(Value::Contrast));
    }
    if (settings.isEnabled(Group::Sharpen))
        sharpening.emplace(value(Value::Sharpen), scale);
    if (settings.isEnabled(Group::Vibrance))
        add<IVVibranceFilter>(afterSharpening, value(Value::Vibrance));
}

void FilterChain::addColors(const IVImageStandardFilters &settings, double scale)
{
    const auto value = [&](Value value) { return settings.value(value); };
    if (settings.isEnabled(Group::ToneCurve))
        add<IVToneCurveFilter>(coded, settings);
    if (settings.isEnabled(Group::SelectiveColor))
        selectiveColor.emplace(settings, scale);
    if (settings.isEnabled(Group::BW))
        add<IVBWFilter>(
            afterSelectiveColor, value(Value::BWRed), value(Value::BWGreen), value(Value::BWBlue));
    if (settings.isEnabled(Group::Sepia))
        add<IVSepiaFilter>(afterSelectiveColor, value(Value::SepiaIntensity));
}

void FilterChain::addEffects(const IVImageStandardFilters &settings, const PictureGeometry &geometry)
{
    const auto value = [&](Value value) { return settings.value(value); };
    if (settings.isEnabled(Group::Vignette)) {
        add<IVVignetteFilter>(afterSelectiveColor, value(Value::VignetteAmount), value(Value::VignetteRadius),
            value(Value::VignetteFeather), geometry.unturned().outputSize());
    }
    if (settings.isEnabled(Group::FilmGrain)) {
        add<IVFilmGrainFilter>(afterSelectiveColor, value(Value::FilmGrainIntensity),
            value(Value::FilmGrainSize), geometry.scale);
    }
}

bool FilterChain::isEmpty() const
{
    return beforeSharpening.empty() && !sharpening && afterSharpening.empty() && !changesCoded();
}
