#pragma once

#include <QByteArray>

#include "KXColorTag.h"

// What other systems know of a file in 32 bytes. Before there were tags, its label stood there.
namespace FinderInfo {

inline constexpr const char *attribute = "com.apple.FinderInfo";
inline constexpr int size = 32;

bool isEmpty(const QByteArray &info); // it says nothing
int label(const QByteArray &info); // a number of KXFinderLabel, 0 for none
QByteArray withoutLabel(QByteArray info);
// The label is a tag like others, unless one has its colour.
QList<KXColorTag> withLabel(QList<KXColorTag> tags, const QByteArray &info);

} // namespace FinderInfo
