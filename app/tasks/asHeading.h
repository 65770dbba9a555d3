#pragma once

#include <QString>

// What stands before a list or an explanation. A sentence has a stop of its own.
inline QString asHeading(const QString &text)
{
    return !text.isEmpty() && text.back().isPunct() ? text : text + ':';
}
