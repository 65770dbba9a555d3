#pragma once

#include <QString>
#include <QStringList>

// The text for a key in the user's language. A key without a text answers itself. Values take the places %1,
// %2, …
QString text(const QString &key, const QStringList &values = {});
