#pragma once

#include <QColor>
#include <QRectF>

#include "KXColorTag.h"

class QPainter;

// The colours that a file can be labelled with: 1 to 7, and 0 for none. A label is one of the file's tags,
// named after the colour.
namespace KXFinderLabel {

inline constexpr int count = 7;

QString localizedNameForLabel(int label); // "None" for 0
int labelForLocalizedName(const QString &name); // in English or the user's language; 0 for any other
QColor colorForLabel(int label); // transparent for 0

QList<KXColorTag> filteredLabelsFromTags(const QList<KXColorTag> &tags); // the last that have a colour
int labelOfTags(const QList<KXColorTag> &tags); // the colour that stands for all: the last one
bool containsLabel(const QList<KXColorTag> &tags, int label);

enum class Operation { Toggle, Add, Remove };
// The tags with a label more or less. Label 0 takes all labels away.
QList<KXColorTag> changeColorTag(const QList<KXColorTag> &tags, int label, Operation operation);

// A bar or, with round ends, a pill. In a square up to 13 pixels high, that is a dot.
void drawFinderLabel(QPainter &painter, int label, const QRectF &rect, bool roundEnds);
// The last colour as a bar, the others as dots that overlap at its right.
void drawColorTags(QPainter &painter, const QList<KXColorTag> &tags, const QRectF &rect, bool roundEnds);

} // namespace KXFinderLabel
