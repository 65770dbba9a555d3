#pragma once

#include <array>
#include <vector>

#include <QPointF>
#include <QVariantMap>

// What the user set of a picture's adjustments, whether it is switched on or not. A value: whoever draws,
// saves or undoes holds one that nobody changes any more.
class IVImageStandardFilters {
public:
    enum class Value {
        Temperature, // kelvin
        Tint,
        Exposure, // stops
        Sharpen,
        Vibrance,
        Saturation,
        Brightness,
        Contrast,
        Highlight,
        Shadow,
        Black,
        White,
        VignetteAmount,
        VignetteRadius,
        VignetteFeather,
        BWRed, // percent, as the next two
        BWGreen,
        BWBlue,
        SepiaIntensity,
        FilmGrainIntensity,
        FilmGrainSize,
    };
    static constexpr int ValueCount = 21;

    // Adjustments that are switched on and off together. "Basic" switches the next five as a whole.
    enum class Group {
        Basic,
        WB,
        Exposure,
        ColorControls,
        Sharpen,
        Vibrance,
        HighlightShadow,
        BW,
        Vignette,
        Sepia,
        FilmGrain,
        SelectiveColor,
        ToneCurve,
        Levels,
        RedEye, // kept, but nothing draws it
    };
    static constexpr int GroupCount = 15;

    // Of curves and levels; the numbers stand in files. Levels have no luminance.
    enum class Channel { RGB = 0, Luminance = 1, Red = 2, Green = 3, Blue = 4 };
    static constexpr int ChannelCount = 5;

    enum class ColorFamily { Red, Orange, Yellow, Green, Cyan, Blue, Purple, Magenta };
    static constexpr int ColorFamilyCount = 8;

    // How a family of colours changes, each from -100 to 100.
    struct Shift {
        double hue = 0;
        double saturation = 0;
        double lightness = 0;
        double reserved = 1; // carried along for other readers of the files
        bool operator==(const Shift &) const = default;
    };

    // From 0 to 255.
    struct Range {
        double min = 0;
        double mid = 128;
        double max = 255;
        bool operator==(const Range &) const = default;
    };
    struct Levels {
        Range in;
        Range out;
        bool operator==(const Levels &) const = default;
    };

    // Points in the square from 0 to 255, with rising x. Fewer than two are no curve.
    using Curve = std::vector<QPointF>;

    // The stored form. What it doesn't know is kept, and written again.
    static IVImageStandardFilters loadInfo(const QVariantMap &info);
    QVariantMap savedValues() const;
    // With the version around it, as it lies in a file. No adjustments where the version is unknown.
    static IVImageStandardFilters fromFile(const QVariantMap &container);
    QVariantMap toFile() const;

    // Setting a value limits it to its range and switches its group on, sharpening only when it isn't 0.
    double value(Value value) const { return m_values[size_t(value)]; }
    void setValue(Value value, double number);
    static double neutralValue(Value value);

    const Shift &shift(ColorFamily family) const { return m_shifts[size_t(family)]; }
    void setShift(ColorFamily family, const Shift &shift);
    const Curve &curve(Channel channel) const { return m_curves[size_t(channel)]; }
    void setCurve(Channel channel, const Curve &curve);
    const Levels &levels(Channel channel) const { return m_levels[size_t(channel)]; }
    void setLevels(Channel channel, const Levels &levels);

    bool isEnabled(Group group) const { return m_groups[size_t(group)]; }
    void setEnabled(Group group, bool enabled) { m_groups[size_t(group)] = enabled; }
    // Whether drawing has to apply any group.
    bool isEnabled() const;
    // Whether the picture counts as changed.
    bool isActive() const;

    bool operator==(const IVImageStandardFilters &) const = default;

private:
    static std::array<double, ValueCount> neutralValues();

    std::array<double, ValueCount> m_values = neutralValues();
    std::array<bool, GroupCount> m_groups = {};
    std::array<Shift, ColorFamilyCount> m_shifts = {};
    std::array<Curve, ChannelCount> m_curves = {};
    std::array<Levels, ChannelCount> m_levels = {};
    QVariantMap m_others;
};
