#pragma once

#include <QString>

// Tells the user something through the desktop's notifications. Main thread only.
namespace Notifier {

void notify(const QString &title, const QString &text);
// Stays until the user has seen it; where the desktop shows no notifications, it is an alert.
void warn(const QString &title, const QString &text);

} // namespace Notifier
