#include "KXColorTag.h"

#include <charconv>
#include <stdexcept>

#include "ExtendedAttributes.h"
#include "PropertyList.h"

namespace fs = std::filesystem;

namespace {

// A tag is stored as its name, followed by a line feed and the colour's number when it has a colour.
QString textOf(const KXColorTag &tag)
{
    QString text = tag.name;
    text.replace(u'\n', u' ');
    return tag.color ? text + u'\n' + QString::number(tag.color) : text;
}

// Text may follow the number.
KXColorTag tagOf(const QString &text)
{
    const QByteArray number = text.section(u'\n', 1, 1).trimmed().toLatin1();
    KXColorTag tag{text.section(u'\n', 0, 0)};
    std::from_chars(number.begin(), number.end(), tag.color);
    return tag;
}

} // namespace

bool KXColorTag::operator==(const KXColorTag &other) const
{
    return color == other.color && name.toLower() == other.name.toLower();
}

QVariant KXColorTag::toStored(const QList<KXColorTag> &tags)
{
    QStringList texts;
    for (const KXColorTag &tag : tags)
        texts.append(textOf(tag));
    return texts;
}

QList<KXColorTag> KXColorTag::fromStored(const QVariant &value)
{
    QList<KXColorTag> tags;
    for (const QString &text : PropertyList::texts(value))
        tags.append(tagOf(text));
    return tags;
}

std::optional<QList<KXColorTag>> KXColorTag::read(const fs::path &file)
{
    const QVariant value = ExtendedAttributes(file).value(AttributeNames::colorTags);
    if (!value.isValid())
        return std::nullopt;
    try {
        return fromStored(value);
    } catch (const std::invalid_argument &) {
        throw fs::filesystem_error(
            "Can't understand the tags", file, make_error_code(std::errc::bad_message));
    }
}

void KXColorTag::write(const fs::path &file, const std::optional<QList<KXColorTag>> &tags)
{
    ExtendedAttributes(file).setValue(AttributeNames::colorTags, tags ? toStored(*tags) : QVariant());
}
