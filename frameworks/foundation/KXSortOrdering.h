#pragma once

#include <QVariant>

// Sorts objects by the value under a key, as the comparison of std::sort and its like.
struct KXSortOrdering {
    QString key;
    Qt::SortOrder order = Qt::AscendingOrder;
    Qt::CaseSensitivity letterCase = Qt::CaseSensitive;

    // Whether a comes before b. Values of different kinds have an order too: nothing, numbers, texts, others.
    bool operator()(const QVariantMap &a, const QVariantMap &b) const;
};
