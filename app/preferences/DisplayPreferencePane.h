#pragma once

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "KXPreferencePane.h"
#include "settingControls.h"

// How browser and viewer behave.
class DisplayPreferencePane : public KXPreferencePane {
    Q_OBJECT

public:
    DisplayPreferencePane();

private:
    void addLeftRows(settingControls::Form &form);
    void addRightRows(settingControls::Form &form);
    QWidget *animation();
    QWidget *screenChoice();

    BrowserPrefs &m_browser = BrowserPrefs::sharedPrefs();
    DisplayPrefs &m_display = DisplayPrefs::sharedPrefs();
};
