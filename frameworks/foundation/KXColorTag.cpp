#include "KXColorTag.h"

#include <charconv>

#include "ExtendedAttributes.h"

namespace fs = std::filesystem;

namespace {

// A tag is stored as its name, followed by a line feed and the colour's number when it has a colour.
QString stored(const KXColorTag &tag)
{
    QString text = tag.name;
    text.replace(u'\n', u' ');
    return tag.color ? text + u'\n' + QString::number(tag.color) : text;
}

// Text may follow the number.
KXColorTag fromStored(const QString &text)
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

std::optional<QList<KXColorTag>> KXColorTag::read(const fs::path &file)
{
    const QVariant value = ExtendedAttributes(file).value(AttributeNames::colorTags);
    if (!value.isValid())
        return std::nullopt;
    QList<KXColorTag> tags;
    const auto refuse = [&] {
        throw fs::filesystem_error(
            "Can't understand the tags", file, make_error_code(std::errc::bad_message));
    };
    if (value.typeId() != QMetaType::QVariantList)
        refuse();
    for (const QVariant &tag : value.toList()) {
        if (tag.typeId() != QMetaType::QString)
            refuse();
        tags.append(fromStored(tag.toString()));
    }
    return tags;
}

void KXColorTag::write(const fs::path &file, const std::optional<QList<KXColorTag>> &tags)
{
    QVariant value;
    if (tags) {
        QStringList texts;
        for (const KXColorTag &tag : *tags)
            texts.append(stored(tag));
        value = texts;
    }
    ExtendedAttributes(file).setValue(AttributeNames::colorTags, value);
}
