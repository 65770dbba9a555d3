#pragma once

#include <source_location>

#include <QString>

// Whether the program was started with "--KXDebug=" and this name.
bool KXDebugSet(const QString &name);

// The message with the place that it comes from.
QString KXDebugMessage(
    const QString &message, const std::source_location &place = std::source_location::current());
