#pragma once

#include <QList>
#include <QString>
#include <QVariant>

// A file's tag: a name and the colour that goes with it, 0 for none or 1 to 7.
struct KXColorTag {
    QString name;
    int color = 0;

    // Letter case counts, or nobody could change it.
    bool operator==(const KXColorTag &other) const;

    // How tags are stored. Throws std::invalid_argument when the value is something else.
    static QVariant toStored(const QList<KXColorTag> &tags);
    static QList<KXColorTag> fromStored(const QVariant &value);
};
