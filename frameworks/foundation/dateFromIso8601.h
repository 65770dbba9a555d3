#pragma once

#include <optional>

#include <QDateTime>

// Reads a date and time, or a time alone, more kindly than Qt does: months, days and hours beyond their range
// become the last one, the 31st of February is in March, and seconds may be missing. Without a zone it is
// local time.
std::optional<QDateTime> dateFromIso8601(const QString &text);
