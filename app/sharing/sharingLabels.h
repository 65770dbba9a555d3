#pragma once

#include <QString>

class QLabel;
class QLayout;

// Plain text in as many lines as it needs.
QLabel *wrappedLabel(const QString &text = {});
// The question at the top of a window, beside an icon.
QLayout *questionHeading(const QString &iconName, const QString &question);
