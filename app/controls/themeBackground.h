#pragma once

#include <QBrush>

// What lies around pictures: a theme's pattern on its colour. It covers all that was painted there before,
// also where either of them is transparent.
QBrush themeBackground(const QColor &color, const QString &patternFile);
