#include "KXColorTag.h"

#include <charconv>

#include "PropertyList.h"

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

bool KXColorTag::operator==(const KXColorTag &other) const = default;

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
