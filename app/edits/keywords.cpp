#include "keywords.h"

#include <QHash>
#include <QRegularExpression>

namespace {

template <typename List> List lastOfEach(const List &items)
{
    List result;
    QHash<QString, qsizetype> places;
    for (const auto &item : items) {
        const QString key = keywordKey(item);
        const auto place = places.constFind(key);
        if (place != places.cend()) {
            result[*place] = item;
        } else {
            places[key] = result.size();
            result.append(item);
        }
    }
    return result;
}

} // namespace

QStringList IVTokenizeString(const QString &text)
{
    static const QRegularExpression separator("[,;]");
    QStringList keywords;
    for (const QString &part : text.split(separator)) {
        if (const QString keyword = part.trimmed(); !keyword.isEmpty())
            keywords.append(keyword);
    }
    return keywords;
}

QString IVKeywordsToString(const QStringList &keywords)
{
    static const QRegularExpression quotes("^\"+|\"+$");
    return QStringList(keywords).replaceInStrings(quotes, "").join(", ");
}

QString keywordKey(const QString &keyword)
{
    return keyword.normalized(QString::NormalizationForm_D).toLower();
}

QString keywordKey(const KXColorTag &tag)
{
    return keywordKey(tag.name);
}

QSet<QString> keysOf(const QStringList &keywords)
{
    QSet<QString> keys;
    for (const QString &word : keywords)
        keys.insert(keywordKey(word));
    return keys;
}

QStringList withoutDuplicates(const QStringList &keywords)
{
    return lastOfEach(keywords);
}

QList<KXColorTag> withoutDuplicates(const QList<KXColorTag> &tags)
{
    return lastOfEach(tags);
}
