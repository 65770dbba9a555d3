#pragma once

#include <algorithm>
#include <limits>
#include <optional>
#include <type_traits>

#include <QColor>

#include "Settings.h"

// What a setting of any type has in common.
class SettingBase : public QObject {
    Q_OBJECT

public:
    const QString &key() const { return m_key; }
    // Back to the default.
    void reset() { m_settings.set(m_key, {}); }

Q_SIGNALS:
    // On the main thread, after the new value holds.
    void changed();

protected:
    SettingBase(const QString &key, Settings &settings);

    // Numbers of any kind, booleans included, answer for each other. None for infinity and what is no number.
    static std::optional<double> real(const QVariant &value);
    static std::optional<qint64> integer(const QVariant &value);
    static std::optional<QColor> color(const QVariant &value);
    static QVariant stored(const QColor &color);

    Settings &m_settings;

private:
    QString m_key;
};

// One of the user's settings, with the value that holds until there is one. Reading is safe on any thread:
//
//     Setting<bool> loopImages{"LoopImages", false};
//     if (loopImages()) …
//     connect(&loopImages, &SettingBase::changed, this, …);
//
// T is a boolean, a number, an enumeration, a QColor, or a type of property lists.
template <typename T> class Setting : public SettingBase {
public:
    explicit Setting(const QString &key, T standard = {}, Settings &settings = Settings::shared())
        : SettingBase(key, settings)
        , m_standard(std::move(standard))
    {
    }

    T operator()() const { return decoded(m_settings.value(key())).value_or(m_standard); }
    void set(const T &value) { m_settings.set(key(), encoded(value)); }

private:
    static QVariant encoded(const T &value)
    {
        if constexpr (std::is_same_v<T, QColor>)
            return stored(value);
        else if constexpr (std::is_floating_point_v<T>)
            return double(value);
        else if constexpr (std::is_enum_v<T> || (std::is_integral_v<T> && !std::is_same_v<T, bool>))
            return qint64(value);
        else if constexpr (std::is_same_v<T, QStringList>)
            return QVariantList(value.begin(), value.end());
        else
            return QVariant::fromValue(value);
    }

    static std::optional<T> decoded(const QVariant &value)
    {
        if constexpr (std::is_same_v<T, QColor>)
            return color(value);
        else if constexpr (std::is_same_v<T, bool>)
            return converted(real(value), [](double number) { return number != 0; });
        else if constexpr (std::is_floating_point_v<T>)
            return converted(real(value), [](double number) { return T(number); });
        else if constexpr (std::is_enum_v<T>)
            return converted(integer(value), [](qint64 number) { return T(number); });
        else if constexpr (std::is_integral_v<T>)
            return converted(integer(value), [](qint64 number) {
                return T(
                    std::clamp<qint64>(number, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
            });
        else if constexpr (std::is_same_v<T, QStringList>)
            return value.typeId() == QMetaType::QVariantList ? std::optional(value.toStringList())
                                                             : std::nullopt;
        else
            return value.metaType() == QMetaType::fromType<T>() ? std::optional(value.value<T>())
                                                                : std::nullopt;
    }

    static std::optional<T> converted(auto number, auto convert)
    {
        return number ? std::optional<T>(convert(*number)) : std::nullopt;
    }

    T m_standard;
};
