#include "PreferredTheme.h"

#include "GeneralPrefs.h"

PreferredTheme::PreferredTheme()
{
    const auto follow = [this] {
        const AppearanceStyle style = GeneralPrefs::sharedPrefs().appearanceStyle();
        setDark(
            style == AppearanceStyle::System ? std::nullopt : std::optional(style == AppearanceStyle::Dark));
    };
    follow();
    connect(&GeneralPrefs::sharedPrefs().appearanceStyle, &SettingBase::changed, this, follow);
}
