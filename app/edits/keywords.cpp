#include "keywords.h"

#include <QHash>
#include <QRegularExpression>

namespace {

template <typename List> List withoutDuplicates(const List &items, auto name)
{
    List result;
    QHash<QString, qsizetype> places;
    for (const auto &item : items) {
        const QString key = name(item).normalized(QString::NormalizationForm_D).toLower();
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

QStringList removeDuplicateKeywords(const QStringList &keywords)
{
    return withoutDuplicates(keywords, [](const QString &keyword) { return keyword; });
}

QList<KXColorTag> removeDuplicateColorTags(const QList<KXColorTag> &tags)
{
    return withoutDuplicates(tags, [](const KXColorTag &tag) { return tag.name; });
}
