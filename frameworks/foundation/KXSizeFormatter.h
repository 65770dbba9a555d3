#pragma once

#include <QString>

// File sizes as text, in decimal units and with decimals that are cut, not rounded.
class KXSizeFormatter {
public:
    static QString string(qint64 bytes);
};
