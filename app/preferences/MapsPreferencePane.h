#pragma once

#include "KXPreferencePane.h"

class MapsPreferencePane : public KXPreferencePane {
    Q_OBJECT

public:
    MapsPreferencePane();
};
