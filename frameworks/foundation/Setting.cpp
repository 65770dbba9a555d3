/*
 * Converts between property list variants and the types that Setting offers, and passes on a
 * change in the store when it concerns this key. A value that doesn't fit gives none, for which
 * Setting puts its default.
 */
#include "Setting.h"

#include <cmath>

SettingBase::SettingBase(const QString &key, Settings &settings)
    : m_settings(settings)
    , m_key(key)
{
    connect(&settings, &Settings::changed, this, [this](const QString &changedKey) {
        if (changedKey == m_key)
            Q_EMIT changed();
    });
}

std::optional<double> SettingBase::real(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return value.toDouble();
    case QMetaType::Double:
        if (std::isfinite(value.toDouble()))
            return value.toDouble();
    }
    return std::nullopt;
}

std::optional<qint64> SettingBase::integer(const QVariant &value)
{
    // Not by way of a double, which would turn 9007199254740993 into 9007199254740992.
    if (value.typeId() == QMetaType::LongLong)
        return value.toLongLong();
    const std::optional<double> number = real(value);
    // Below 9e18 the rounded number is sure to fit into 64 bits; 2.5 becomes 3.
    return number && std::abs(*number) < 9e18 ? std::optional(std::llround(*number)) : std::nullopt;
}

std::optional<QColor> SettingBase::color(const QVariant &value)
{
    const QVariantList parts = value.toList();
    if (parts.size() != 4)
        return std::nullopt;
    const auto part = [&](int i) { return float(std::clamp(real(parts[i]).value_or(0), 0.0, 1.0)); };
    return QColor::fromRgbF(part(0), part(1), part(2), part(3));
}

QVariant SettingBase::stored(const QColor &color)
{
    // As doubles, because real() doesn't accept a float.
    return QVariantList{
        double(color.redF()), double(color.greenF()), double(color.blueF()), double(color.alphaF())};
}
