#pragma once

#include <functional>

#include <QString>
#include <QVariantList>
#include <QVariantMap>

// Asks the desktop's portal something that ends with a request, whose options come last. That may take as
// long as the user is asked in turn. What fails is told on the main thread: there is no such portal, or it
// has refused, also because the user once said so. Who cancels is told nothing.
void askPortal(const QString &interface, const QString &method, QVariantList arguments, QVariantMap options,
    const std::function<void(bool isRefused)> &failed);
