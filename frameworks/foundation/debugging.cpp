#include "debugging.h"

#include <QCoreApplication>

bool KXDebugSet(const QString &name)
{
    static const QStringList arguments = QCoreApplication::arguments();
    return arguments.contains("--KXDebug=" + name);
}

QString KXDebugMessage(const QString &message, const std::source_location &place)
{
    return QStringLiteral("File %1: %2. In %3 %4")
        .arg(place.file_name(), QString::number(place.line()), place.function_name(), message);
}
