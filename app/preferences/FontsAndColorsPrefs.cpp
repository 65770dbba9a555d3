#include "FontsAndColorsPrefs.h"

#include "theme.h"

ThemeColorSetting::ThemeColorSetting(const QString &key, const QColor &standard, Settings &theme,
    QPalette::ColorRole highContrast, QColor (*dark)())
    : Setting(key, standard, theme)
    , m_highContrast(highContrast)
    , m_dark(dark)
{
    connect(&HighContrast::shared(), &HighContrast::changed, this, &SettingBase::changed);
}

QColor ThemeColorSetting::operator()() const
{
    if (isInUse())
        return Setting::operator()();
    return hasHighContrast() ? QApplication::palette().color(m_highContrast) : m_dark();
}

bool ThemeColorSetting::isInUse() const
{
    return !hasHighContrast() && !(m_dark && appearanceIsDark());
}

QFont FontsAndColorsPrefs::sidebarLabelFont()
{
    QFont font = smallFont();
    font.setBold(true);
    return font;
}

QColor FontsAndColorsPrefs::darkSidebar()
{
    return QColor(66, 66, 66);
}

QColor FontsAndColorsPrefs::darkRow()
{
    return QApplication::palette().color(QPalette::Base);
}

QColor FontsAndColorsPrefs::darkAlternateRow()
{
    return QApplication::palette().color(QPalette::AlternateBase);
}
