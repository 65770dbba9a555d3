#pragma once

#include <QVariant>

class Settings;

// Values inside values. "windows[1].title" is the title of the second element of the list "windows".

// Invalid when nothing stands there.
QVariant valueAtKeyPath(const QVariantMap &root, const QString &keyPath);
QVariant valueAtKeyPath(const Settings &settings, const QString &keyPath);

// Makes the maps and lists on the way. A list grows by one element at most: beyond that nothing is stored. An
// invalid value removes what stands there.
void setValueAtKeyPath(QVariantMap &root, const QString &keyPath, const QVariant &value);
// The settings tell of a change of the path's first key.
void setValueAtKeyPath(Settings &settings, const QString &keyPath, const QVariant &value);
