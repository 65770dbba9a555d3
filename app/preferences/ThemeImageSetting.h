#pragma once

#include "Setting.h"

// The path of a picture, empty for none. One that comes with the program is stored by its name alone, and the
// home folder as "~".
class ThemeImageSetting : public SettingBase {
public:
    ThemeImageSetting(const QString &key, Settings &theme)
        : SettingBase(key, theme)
    {
    }

    QString operator()() const;
    void set(const QString &path);
};
