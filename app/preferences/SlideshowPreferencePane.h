#pragma once

#include "KXPreferencePane.h"
#include "SlideshowPrefs.h"

class SlideshowPreferencePane : public KXPreferencePane {
    Q_OBJECT

public:
    SlideshowPreferencePane();

private:
    QWidget *delay();
    QWidget *transitionDuration();

    SlideshowPrefs &m_prefs = SlideshowPrefs::sharedPrefs();
};
