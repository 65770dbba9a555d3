#pragma once

#include <QVariant>

// The binary form: a header, the objects, a table of their offsets and a trailer that says how wide its
// numbers are. Lists and dictionaries name their parts by object number. All numbers have their highest byte
// first.
namespace BinaryPropertyList {

bool isBinary(const QByteArray &bytes);
QVariant read(const QByteArray &bytes);
QByteArray write(const QVariant &value);

} // namespace BinaryPropertyList
