#include "FontsAndColorsPrefs.h"

#include "theme.h"

LightColorSetting::LightColorSetting(
    const QString &key, const QColor &standard, Settings &theme, QColor (*dark)())
    : Setting(key, standard, theme)
    , m_dark(dark)
{
}

QColor LightColorSetting::operator()() const
{
    return appearanceIsDark() ? m_dark() : Setting::operator()();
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
