/*
 * Compares two values first by kind, then within it, so that mixed values still sort.
 */
#include "KXSortOrdering.h"

#include <utility>

namespace {

int kindOf(const QVariant &value)
{
    if (!value.isValid())
        return 0;
    // Asked before the conversion, since texts can be converted to numbers too and would be taken
    // for them.
    if (value.typeId() == QMetaType::QString)
        return 2;
    return value.canConvert<double>() ? 1 : 3;
}

bool isBefore(const QVariant &a, const QVariant &b, Qt::CaseSensitivity letterCase)
{
    const int kind = kindOf(a);
    if (kind != kindOf(b))
        return kind < kindOf(b);
    switch (kind) {
    case 1:
        return a.toDouble() < b.toDouble();
    case 2:
        return a.toString().compare(b.toString(), letterCase) < 0;
    case 3:
        return a.typeId() == b.typeId() ? QVariant::compare(a, b) < 0 : a.typeId() < b.typeId();
    default:
        return false;
    }
}

} // namespace

bool KXSortOrdering::operator()(const QVariantMap &a, const QVariantMap &b) const
{
    const QVariant first = a.value(key);
    const QVariant second = b.value(key);
    // Descending swaps the two instead of negating the answer: equal values must not come before
    // each other, as std::sort requires.
    return order == Qt::AscendingOrder ? isBefore(first, second, letterCase)
                                       : isBefore(second, first, letterCase);
}
