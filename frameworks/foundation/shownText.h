#pragma once

#include <QString>

// As much of a text from elsewhere as anybody reads in a line. Laying out a million letters takes seconds.
inline QString shownText(const QString &text, qsizetype longest = 1000)
{
    return text.size() > longest ? text.left(longest) + QChar(0x2026) : text;
}
