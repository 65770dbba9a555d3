#pragma once

#include <QString>

// The stored form of a flag. Nothing else means yes, not even "Yes" or "1".
inline bool kxBoolValue(const QString &text)
{
    return text == u"YES" || text == u"Y" || text == u"yes" || text == u"y";
}
