#pragma once

#include <QString>

// Tells the user something through the desktop's notifications. Main thread only.
namespace Notifier {

void notify(const QString &title, const QString &text);
// What is too long for a notification.
struct List {
    QString text = {};
    QString whereElse = {}; // a sentence that says where it can be read
};
// Stays until the user has seen it; where the desktop shows no notifications, it is an alert.
void warn(const QString &title, const QString &text, const List &list = {});

} // namespace Notifier
