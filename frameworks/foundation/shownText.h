#pragma once

#include <QString>

// Longer ones can't be laid out while somebody types, so they are only shown, and not to their end.
inline constexpr qsizetype longestEditedText = 10'000;

// As much of a text from elsewhere as anybody reads in a line. Laying out a million letters takes seconds.
inline QString shownText(const QString &text, qsizetype longest = 1000)
{
    return text.size() > longest ? text.left(longest) + QChar(0x2026) : text;
}
