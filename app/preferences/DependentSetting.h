#pragma once

#include "Setting.h"

// Holds only while another setting does.
class DependentSetting : public Setting<bool> {
public:
    DependentSetting(const QString &key, bool standard, const Setting<bool> &condition)
        : Setting(key, standard)
        , m_condition(condition)
    {
        connect(&condition, &SettingBase::changed, this, &SettingBase::changed);
    }

    bool operator()() const { return m_condition() && Setting::operator()(); }

private:
    const Setting<bool> &m_condition;
};
