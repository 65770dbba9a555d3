#include "text.h"

#include <QCoreApplication>

QString text(const QString &key, const QStringList &values)
{
    QString result = QCoreApplication::translate("text", key.toUtf8().constData());
    // One pass, so that a value may hold a "%1" of its own.
    for (qsizetype at = result.indexOf(QLatin1Char('%')); at >= 0;
         at = result.indexOf(QLatin1Char('%'), at)) {
        const int place = at + 1 < result.size() ? result[at + 1].digitValue() : -1;
        if (place >= 1 && place <= values.size()) {
            result.replace(at, 2, values[place - 1]);
            at += values[place - 1].size();
        } else {
            ++at;
        }
    }
    return result;
}
