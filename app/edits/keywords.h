#pragma once

#include "KXColorTag.h"

#include <QStringList>

// Keywords in one text field, separated by commas or semicolons.
QStringList IVTokenizeString(const QString &text);
QString IVKeywordsToString(const QStringList &keywords);

// Letter case doesn't tell keywords or tags apart. Each stays where it stood first, as it was written last.
QStringList removeDuplicateKeywords(const QStringList &keywords);
QList<KXColorTag> removeDuplicateColorTags(const QList<KXColorTag> &tags);
