/*
 * Turns variants into property lists and back, and keeps them in files. XmlWriter appends one line
 * for each scalar, key and bracket to a byte array, while XmlReader descends through the elements
 * by recursion and reports trouble by raising an error in the stream, which ends its loops and
 * makes document() drop the whole result. read() hands binary input to BinaryPropertyList. load()
 * and save() build on these functions and add the handling of unreadable, missing and replaced
 * files.
 */
#include "PropertyList.h"

#include <charconv>
#include <optional>
#include <stdexcept>

#include <QDateTime>
#include <QXmlStreamReader>

#include "BinaryPropertyList.h"
#include "FileReplacement.h"
#include "fileContents.h"

namespace fs = std::filesystem;

namespace {

// Standard functions for numbers follow the user's locale, which may want decimal commas.
QByteArray realText(auto number)
{
    // The shortest text that reads back as the same number takes at most 24 characters for a
    // double, so 32 suffice.
    char text[32];
    return QByteArray(text, std::to_chars(text, text + sizeof text, number).ptr - text);
}

QVariant real(const QByteArray &text)
{
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    // The whole text must be a number: "1,5" stops after the 1 and gives an invalid variant, as
    // does "1e999", which is out of range.
    return error == std::errc() && end == text.end() ? QVariant(number) : QVariant();
}

class XmlWriter {
public:
    QByteArray document(const QVariant &value)
    {
        m_bytes = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                  "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
                  "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
                  "<plist version=\"1.0\">\n";
        write(value);
        return m_bytes + "</plist>\n";
    }

private:
    void write(const QVariant &value)
    {
        switch (value.typeId()) {
        case QMetaType::Bool:
            return line(value.toBool() ? "<true/>" : "<false/>");
        case QMetaType::Short:
        case QMetaType::Int:
        case QMetaType::Long:
        case QMetaType::LongLong:
            return element("integer", QByteArray::number(value.toLongLong()));
        case QMetaType::UShort:
        case QMetaType::UInt:
        case QMetaType::ULong:
        case QMetaType::ULongLong:
            return element("integer", QByteArray::number(value.toULongLong()));
        case QMetaType::Float:
            // Kept a float, for 0.1f gives "0.1" here, but "0.10000000149011612" once widened to a
            // double.
            return element("real", realText(value.toFloat()));
        case QMetaType::Double:
            return element("real", realText(value.toDouble()));
        case QMetaType::QDateTime:
            // The Z is plain text in the format, so the time must be in UTC before: 14:00 at
            // +02:00 becomes 12:00:00Z. Fractions of a second are lost.
            return element("date", value.toDateTime().toUTC().toString(u"yyyy-MM-ddTHH:mm:ssZ").toLatin1());
        case QMetaType::QByteArray:
            return element("data", value.toByteArray().toBase64());
        case QMetaType::QString:
            return element("string", escaped(value.toString()));
        case QMetaType::QStringList:
        // Both kinds of list look the same in the file and come back as a QVariantList, which is
        // why texts() accepts either.
        case QMetaType::QVariantList:
            return list(value.toList());
        case QMetaType::QVariantMap:
            return dictionary(value.toMap());
        }
        // An invalid variant ends here too, also one deep inside a list or dictionary. The
        // exception discards all that was written so far.
        throw std::invalid_argument(
            "A property list can't hold a value of type " + QByteArray(value.typeName()).toStdString());
    }

    void list(const QVariantList &values)
    {
        line("<array>");
        ++m_level;
        for (const QVariant &value : values)
            write(value);
        --m_level;
        line("</array>");
    }

    void dictionary(const QVariantMap &values)
    {
        line("<dict>");
        ++m_level;
        // The map is sorted by key, so equal dictionaries give equal bytes.
        for (auto entry = values.begin(); entry != values.end(); ++entry) {
            element("key", escaped(entry.key()));
            write(entry.value());
        }
        --m_level;
        line("</dict>");
    }

    void element(const QByteArray &name, const QByteArray &content)
    {
        line("<" + name + ">" + content + "</" + name + ">");
    }

    void line(const QByteArray &text) { m_bytes += QByteArray(m_level, '\t') + text + '\n'; }

    // XML has no way to write most control characters, and one of them would make the whole file unreadable.
    static QByteArray escaped(const QString &text)
    {
        QString result;
        for (QChar c : text.toHtmlEscaped()) {
            // A parser turns a bare carriage return into a line feed; the reference survives.
            if (c == u'\r')
                result += u"&#13;";
            else if (c >= u' ' || c == u'\t' || c == u'\n')
                result += c < QChar(0xfffe) ? c : QChar(QChar::ReplacementCharacter);
        }
        return result.toUtf8();
    }

    QByteArray m_bytes;
    int m_level = 0;
};

class XmlReader {
public:
    explicit XmlReader(const QByteArray &bytes)
        : m_xml(bytes)
    {
        // An entity of its own, named again and again, would make gigabytes of a small file.
        m_xml.setEntityExpansionLimit(0);
    }

    QVariant document()
    {
        // The first start element must be plist, the second is the value itself. A plist without a
        // value is invalid.
        if (!m_xml.readNextStartElement() || m_xml.name() != u"plist" || !m_xml.readNextStartElement())
            return {};
        const QVariant result = value(0);
        // Reads on to the end of plist, so that a file cut off after its value still counts as an
        // error.
        m_xml.skipCurrentElement();
        return m_xml.hasError() ? QVariant() : result;
    }

private:
    // Bounds the recursion, which a deeply nested file could otherwise drive until the stack is
    // full. Levels 0 to 199 may be containers; an array at level 200 goes to simple(), which
    // doesn't know it, and so is malformed.
    static constexpr int mostLevels = 200;

    // Called with the reader on a start element; unless there is an error, it returns with the
    // reader on the matching end element. The loops in list() and dictionary() depend on that.
    QVariant value(int level)
    {
        const QString name = m_xml.name().toString();
        if (name == u"array" && level < mostLevels)
            return list(level);
        if (name == u"dict" && level < mostLevels)
            return dictionary(level);
        const QVariant result = simple(name, m_xml.readElementText());
        return result.isValid() ? result : malformed();
    }

    static QVariant simple(const QString &name, const QString &text)
    {
        if (name == u"string")
            return text;
        if (name == u"true" || name == u"false")
            return name == u"true";
        if (name == u"integer")
            return integer(text.trimmed());
        if (name == u"real")
            return real(text.trimmed().toLatin1());
        if (name == u"data")
            return QByteArray::fromBase64(text.toLatin1());
        if (name == u"date")
            return date(text.trimmed());
        return {};
    }

    static QVariant integer(const QString &text)
    {
        bool fits = false;
        // Signed comes first, so 42 is a qlonglong and only numbers above its range, such as
        // 18446744073709551615, become a qulonglong. What fits neither is invalid.
        const qlonglong number = text.toLongLong(&fits);
        if (fits)
            return number;
        const qulonglong large = text.toULongLong(&fits);
        return fits ? QVariant(large) : QVariant();
    }

    static QVariant date(const QString &text)
    {
        const QDateTime date = QDateTime::fromString(text, Qt::ISODate);
        return date.isValid() ? QVariant(date) : QVariant();
    }

    QVariantList list(int level)
    {
        QVariantList result;
        // False at the end of this array and also after an error, so one raised deep inside
        // unwinds all levels.
        while (m_xml.readNextStartElement())
            result.append(value(level + 1));
        return result;
    }

    QVariantMap dictionary(int level)
    {
        QVariantMap result;
        while (m_xml.readNextStartElement()) {
            if (m_xml.name() != u"key")
                malformed();
            const QString key = m_xml.readElementText();
            if (!m_xml.readNextStartElement())
                malformed();
            // When a key occurs twice, the last value wins.
            result.insert(key, value(level + 1));
        }
        return result;
    }

    QVariant malformed()
    {
        m_xml.raiseError(QStringLiteral("not a property list"));
        return {};
    }

    QXmlStreamReader m_xml;
};

} // namespace

QVariant PropertyList::read(const QByteArray &bytes)
{
    return BinaryPropertyList::isBinary(bytes) ? BinaryPropertyList::read(bytes)
                                               : XmlReader(bytes).document();
}

QStringList PropertyList::texts(const QVariant &value)
{
    if (value.typeId() == QMetaType::QStringList)
        return value.toStringList();
    if (value.typeId() != QMetaType::QVariantList)
        throw std::invalid_argument("not a list");
    QStringList texts;
    for (const QVariant &text : value.toList()) {
        if (text.typeId() != QMetaType::QString)
            throw std::invalid_argument("not a text");
        texts.append(text.toString());
    }
    return texts;
}

QByteArray PropertyList::toXml(const QVariant &value)
{
    return XmlWriter().document(value);
}

QByteArray PropertyList::toBinary(const QVariant &value)
{
    return BinaryPropertyList::write(value);
}

QVariant PropertyList::load(const fs::path &file, QMetaType::Type kind)
{
    const std::optional<QByteArray> bytes = fileContents(file);
    // No file is an ordinary case, with nothing to rename or report.
    if (!bytes)
        return {};
    const QVariant value = read(*bytes);
    if (value.isValid() && (kind == QMetaType::UnknownType || value.typeId() == kind))
        return value;
    // Appended to the full name: "settings.plist" becomes "settings.plist.unreadable". Renaming
    // replaces an earlier file of that name.
    const fs::path kept = fs::path(file) += ".unreadable";
    fs::rename(file, kept);
    if (wasUnreadable)
        wasUnreadable(kept);
    return {};
}

void PropertyList::save(const fs::path &file, const QVariant &value)
{
    // Converted before the disk is touched, so a value that can't be written throws and leaves the
    // old file as it was.
    const QByteArray bytes = toXml(value);
    fs::create_directories(file.parent_path());
    FileReplacement replacement(file);
    replacement.write(bytes);
    replacement.replace();
}
