#include "IVImageStandardFilters.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "isInOrder.h"
#include "kxBoolValue.h"

namespace {

using Value = IVImageStandardFilters::Value;
using Group = IVImageStandardFilters::Group;
using Channel = IVImageStandardFilters::Channel;
using ColorFamily = IVImageStandardFilters::ColorFamily;
using Range = IVImageStandardFilters::Range;

struct ValueInfo {
    Value value;
    const char *key;
    double neutral;
    double min;
    double max;
    Group group;
};

constexpr ValueInfo values[IVImageStandardFilters::ValueCount] = {
    {Value::Temperature, "wbTemp", 6500, 2000, 15000, Group::WB},
    {Value::Tint, "wbTint", 0, -100, 100, Group::WB},
    {Value::Exposure, "exp", 0, -4, 4, Group::Exposure},
    {Value::Sharpen, "shp", 0, 0, 1, Group::Sharpen},
    {Value::Vibrance, "vibrance", 0, -1, 1, Group::Vibrance},
    {Value::Saturation, "saturation", 1, 0, 2, Group::ColorControls},
    {Value::Brightness, "brightness", 0, -1, 1, Group::ColorControls},
    {Value::Contrast, "contrast", 0, -1, 1, Group::ColorControls},
    {Value::Highlight, "hsH", 0, -100, 100, Group::HighlightShadow},
    {Value::Shadow, "hsS", 0, -100, 100, Group::HighlightShadow},
    {Value::Black, "hsB", 0, -100, 100, Group::HighlightShadow},
    {Value::White, "hsW", 0, -100, 100, Group::HighlightShadow},
    {Value::VignetteAmount, "vignetteAmount", 0, -100, 100, Group::Vignette},
    {Value::VignetteRadius, "vignetteRadius", 50, 0, 100, Group::Vignette},
    {Value::VignetteFeather, "vignetteFeather", 50, 0, 100, Group::Vignette},
    {Value::BWRed, "bwRed", 30, -100, 100, Group::BW},
    {Value::BWGreen, "bwGreen", 59, -100, 100, Group::BW},
    {Value::BWBlue, "bwBlue", 11, -100, 100, Group::BW},
    {Value::SepiaIntensity, "sepiaIntensity", 0, 0, 1, Group::Sepia},
    {Value::FilmGrainIntensity, "filmGrainIntensity", 0, 0, 1, Group::FilmGrain},
    {Value::FilmGrainSize, "filmGrainSize", 0, 0, 1, Group::FilmGrain},
};
static_assert(isInOrder(values, &ValueInfo::value));

struct GroupInfo {
    Group group;
    const char *key;
};

constexpr GroupInfo groups[IVImageStandardFilters::GroupCount] = {
    {Group::Basic, "basicE"},
    {Group::WB, "wbE"},
    {Group::Exposure, "expE"},
    {Group::ColorControls, "colorCE"},
    {Group::Sharpen, "shpE"},
    {Group::Vibrance, "vibranceE"},
    {Group::HighlightShadow, "hsE"},
    {Group::BW, "bwE"},
    {Group::Vignette, "vignetteE"},
    {Group::Sepia, "sepiaE"},
    {Group::FilmGrain, "filmGrainE"},
    {Group::SelectiveColor, "scE"},
    {Group::ToneCurve, "tcE"},
    {Group::Levels, "levE"},
    {Group::RedEye, "redEyeE"},
};
static_assert(isInOrder(groups, &GroupInfo::group));

struct FamilyInfo {
    ColorFamily family;
    const char *key;
};

constexpr FamilyInfo families[IVImageStandardFilters::ColorFamilyCount] = {
    {ColorFamily::Red, "scRed"},
    {ColorFamily::Orange, "scOrange"},
    {ColorFamily::Yellow, "scYellow"},
    {ColorFamily::Green, "scGreen"},
    {ColorFamily::Cyan, "scCyan"},
    {ColorFamily::Blue, "scBlue"},
    {ColorFamily::Purple, "scPurple"},
    {ColorFamily::Magenta, "scMagenta"},
};
static_assert(isInOrder(families, &FamilyInfo::family));

constexpr struct {
    Channel channel;
    const char *in;
    const char *out;
} levelsKeys[] = {
    {Channel::RGB, "rgbI", "rgbO"},
    {Channel::Red, "rIn", "rOut"},
    {Channel::Green, "gIn", "gOut"},
    {Channel::Blue, "bIn", "bOut"},
};

// Four decimals are more than anybody sees, and keep the stored form short: a file has little room for it.
double tidied(double number, double min, double max, double otherwise)
{
    return std::isfinite(number) ? std::clamp(std::round(number * 1e4) / 1e4, min, max) : otherwise;
}

Group switchFor(Group group)
{
    return group >= Group::WB && group <= Group::Vibrance ? Group::Basic : group;
}

// Vectors are texts such as "[0 0.5 1]", whatever the user's language.
QString toVector(std::initializer_list<double> numbers)
{
    std::string text = "[";
    for (const double number : numbers) {
        char digits[32];
        text.append(digits, std::to_chars(digits, std::end(digits), number).ptr) += ' ';
    }
    text.back() = ']';
    return QString::fromStdString(text);
}

std::vector<double> fromVector(const QVariant &value)
{
    std::vector<double> numbers;
    const std::string text = value.toString().toStdString();
    if (!text.starts_with('['))
        return numbers;
    const char *at = text.data() + 1;
    const char *const end = text.data() + text.size();
    while (at < end) {
        double number = 0;
        const auto [next, error] = std::from_chars(at, end, number);
        if (error == std::errc::invalid_argument)
            break;
        numbers.push_back(number);
        at = std::find_if(next, end, [](char c) { return c != ' '; });
    }
    return numbers;
}

void readRange(const QVariant &value, Range &range)
{
    const std::vector<double> numbers = fromVector(value);
    if (numbers.size() == 3)
        range = {numbers[0], numbers[1], numbers[2]};
}

QString toVector(const Range &range)
{
    return toVector({range.min, range.mid, range.max});
}

} // namespace

std::array<double, IVImageStandardFilters::ValueCount> IVImageStandardFilters::neutralValues()
{
    std::array<double, ValueCount> numbers;
    std::ranges::transform(values, numbers.begin(), &ValueInfo::neutral);
    return numbers;
}

double IVImageStandardFilters::neutralValue(Value value)
{
    return values[size_t(value)].neutral;
}

void IVImageStandardFilters::setValue(Value value, double number)
{
    const ValueInfo &info = values[size_t(value)];
    m_values[size_t(value)] = tidied(number, info.min, info.max, info.neutral);
    setEnabled(info.group, value != Value::Sharpen || m_values[size_t(value)] != 0);
}

void IVImageStandardFilters::setShift(ColorFamily family, const Shift &shift)
{
    m_shifts[size_t(family)] = {tidied(shift.hue, -100, 100, 0), tidied(shift.saturation, -100, 100, 0),
        tidied(shift.lightness, -100, 100, 0), tidied(shift.reserved, -100, 100, 1)};
    setEnabled(Group::SelectiveColor, true);
}

void IVImageStandardFilters::setCurve(Channel channel, const Curve &curve)
{
    Curve &own = m_curves[size_t(channel)];
    own.clear();
    for (const QPointF &point : curve) {
        const QPointF tidy(tidied(point.x(), 0, 255, -1), tidied(point.y(), 0, 255, 0));
        if (tidy.x() > (own.empty() ? -1 : own.back().x()))
            own.push_back(tidy);
    }
    setEnabled(Group::ToneCurve, true);
}

void IVImageStandardFilters::setLevels(Channel channel, const Levels &levels)
{
    const auto tidy = [](const Range &range) {
        return Range{
            tidied(range.min, 0, 255, 0), tidied(range.mid, 0, 255, 128), tidied(range.max, 0, 255, 255)};
    };
    m_levels[size_t(channel)] = {tidy(levels.in), tidy(levels.out)};
    setEnabled(Group::Levels, true);
}

bool IVImageStandardFilters::isEnabled() const
{
    constexpr Group drawn[] = {Group::Basic, Group::HighlightShadow, Group::BW, Group::Vignette, Group::Sepia,
        Group::FilmGrain, Group::SelectiveColor, Group::ToneCurve, Group::Levels};
    return std::ranges::any_of(drawn, [this](Group group) { return isEnabled(group); });
}

bool IVImageStandardFilters::isActive() const
{
    // These change a picture at any setting.
    constexpr Group always[] = {Group::BW, Group::Sepia, Group::FilmGrain, Group::ToneCurve, Group::Levels};
    if (std::ranges::any_of(always, [this](Group group) { return isEnabled(group); }))
        return true;
    for (int i = 0; i < ValueCount; ++i) {
        if (isEnabled(switchFor(values[i].group)) && m_values[i] != values[i].neutral)
            return true;
    }
    return isEnabled(Group::SelectiveColor)
        && std::ranges::any_of(m_shifts, [](const Shift &shift) { return shift != Shift(); });
}

IVImageStandardFilters IVImageStandardFilters::loadInfo(const QVariantMap &info)
{
    IVImageStandardFilters filters;
    filters.m_others = info;
    const auto take = [&](const char *key) { return filters.m_others.take(key); };

    for (int i = 0; i < ValueCount; ++i) {
        if (const QVariant number = take(values[i].key); number.isValid())
            filters.setValue(Value(i), number.toDouble());
    }

    const QVariantMap shifts = take("selectiveColor").toMap();
    for (int i = 0; i < ColorFamilyCount; ++i) {
        const std::vector<double> numbers = fromVector(shifts.value(families[i].key));
        if (numbers.size() == 4)
            filters.setShift(ColorFamily(i), {numbers[0], numbers[1], numbers[2], numbers[3]});
    }

    const QVariantMap curves = take("tcCv").toMap();
    for (int i = 0; i < ChannelCount; ++i) {
        Curve curve;
        for (const QVariant &point : curves.value(QString::number(i)).toList()) {
            const std::vector<double> numbers = fromVector(point);
            if (numbers.size() == 2)
                curve.emplace_back(numbers[0], numbers[1]);
        }
        filters.setCurve(Channel(i), curve);
    }

    const QVariantMap ranges = take("levInfo").toMap();
    for (const auto &[channel, in, out] : levelsKeys) {
        Levels levels;
        readRange(ranges.value(in), levels.in);
        readRange(ranges.value(out), levels.out);
        filters.setLevels(channel, levels);
    }

    // Last, since setting values switched groups on.
    for (int i = 0; i < GroupCount; ++i)
        filters.setEnabled(Group(i), kxBoolValue(take(groups[i].key).toString()));
    return filters;
}

QVariantMap IVImageStandardFilters::savedValues() const
{
    QVariantMap info = m_others;
    for (int i = 0; i < ValueCount; ++i)
        info[values[i].key] = m_values[i];
    for (int i = 0; i < GroupCount; ++i) {
        if (m_groups[i])
            info[groups[i].key] = "Y";
    }

    // What is neutral and off needs no room.
    if (isEnabled(Group::SelectiveColor) || m_shifts != decltype(m_shifts)()) {
        QVariantMap shifts;
        for (int i = 0; i < ColorFamilyCount; ++i) {
            const Shift &shift = m_shifts[i];
            shifts[families[i].key] =
                toVector({shift.hue, shift.saturation, shift.lightness, shift.reserved});
        }
        info["selectiveColor"] = shifts;
    }

    QVariantMap curves;
    for (int i = 0; i < ChannelCount; ++i) {
        QVariantList points;
        for (const QPointF &point : m_curves[i])
            points.append(toVector({point.x(), point.y()}));
        if (!points.isEmpty())
            curves[QString::number(i)] = points;
    }
    if (!curves.isEmpty())
        info["tcCv"] = curves;

    if (isEnabled(Group::Levels) || m_levels != decltype(m_levels)()) {
        QVariantMap ranges;
        for (const auto &[channel, in, out] : levelsKeys) {
            ranges[in] = toVector(levels(channel).in);
            ranges[out] = toVector(levels(channel).out);
        }
        info["levInfo"] = ranges;
    }
    return info;
}

IVImageStandardFilters IVImageStandardFilters::fromFile(const QVariantMap &container)
{
    QVariantMap info = container.value("stdFilters").toMap();
    const QString version = container.value("v").toString();
    if (version == "2")
        return loadInfo(info);
    if (version != "1")
        return {};
    // The first version measured contrast in another way, and highlights from 1 down to 0.
    info.remove("contrast");
    if (info.contains("hsH"))
        info["hsH"] = std::clamp(1 - info["hsH"].toDouble(), 0.0, 1.0);
    return loadInfo(info);
}

QVariantMap IVImageStandardFilters::toFile() const
{
    return {{"v", "2"}, {"stdFilters", savedValues()}};
}
