#include "FontSetting.h"

#include "TextScale.h"

namespace {

constexpr double screenPoints = 96.0 / 72;

} // namespace

FontSetting::FontSetting(const QString &key, double size, Settings &settings)
    : m_family(key + "FontFamily", {}, settings)
    , m_size(key + "FontSize", size, settings)
{
    connect(&m_family, &SettingBase::changed, this, &FontSetting::changed);
    connect(&m_size, &SettingBase::changed, this, &FontSetting::changed);
    connect(&TextScale::shared(), &TextScale::changed, this, &FontSetting::changed);
}

QFont FontSetting::operator()() const
{
    QFont font;
    if (const QString family = m_family(); !family.isEmpty())
        font.setFamily(family);
    font.setPointSizeF(std::clamp(m_size(), 4.0, 400.0) / screenPoints * TextScale::shared()());
    return font;
}

void FontSetting::set(const QFont &font)
{
    m_family.set(font.family());
    m_size.set(font.pointSizeF() * screenPoints / TextScale::shared()());
}
