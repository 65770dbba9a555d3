#pragma once

#include <filesystem>
#include <functional>

#include <QVariant>

// Property lists as variants: bool, integers, double, QString, QByteArray, QDateTime, QVariantList and
// QVariantMap each come back as what they were. Anything else can't be written and throws
// std::invalid_argument.
namespace PropertyList {

// Reads either form. An invalid variant when the bytes are no property list.
QVariant read(const QByteArray &bytes);

// A list of texts. Throws std::invalid_argument when the value is anything else.
QStringList texts(const QVariant &value);

QByteArray toXml(const QVariant &value);
QByteArray toBinary(const QVariant &value);

// A property list file. An invalid variant when there is none. One that makes no sense, or holds another kind
// of value than asked for, is renamed to "….unreadable", so that the next save can't destroy what somebody
// may still want to rescue. Throws std::system_error when the file can't be read.
QVariant load(const std::filesystem::path &file, QMetaType::Type kind = QMetaType::UnknownType);
// Told of the new name, on any thread. The program sets it before it loads anything.
inline std::function<void(const std::filesystem::path &file)> wasUnreadable;
// Replaces the file whole, as XML, and makes its folder where it is missing. Throws std::system_error.
void save(const std::filesystem::path &file, const QVariant &value);

} // namespace PropertyList
