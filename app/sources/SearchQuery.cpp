#include "SearchQuery.h"

#include "Edits.h"
#include "KXFinderLabel.h"
#include "PropertyList.h"

#include <algorithm>
#include <stdexcept>

#include <QRegularExpression>

namespace {

struct SearchAttribute {
    QString key; // among the facts
    QVariant otherwise = {}; // where they don't have it
    bool isNumber = false;
    bool ignoresCase = false;
};

const QHash<QString, SearchAttribute> searchAttributes = {
    {"kMDItemVoskFlagTag", {"flag", "NO"}},
    {"kMDItemStarRating", {.key = "rating", .isNumber = true}},
    {"kMDItemFSLabel", {.key = "label", .isNumber = true}},
    {"kMDItemOMUserTags", {.key = "keywords", .ignoresCase = true}},
    {"kMDItemKeywords", {.key = "keywords", .ignoresCase = true}},
    {"kMDItemUserTags", {.key = "tags", .ignoresCase = true}},
    {"kMDItemContentTypeTree", {"type", "public.image"}},
    {"kMDItemFSName", {.key = "name", .ignoresCase = true}},
    {"kMDItemDisplayName", {.key = "name", .ignoresCase = true}},
};

// The form in which texts are compared.
struct Folding {
    bool ignoresCase = false;
    bool ignoresAccents = false;

    QString operator()(QString written) const
    {
        if (ignoresAccents) {
            written = written.normalized(QString::NormalizationForm_D);
            written.removeIf([](QChar character) { return character.isMark(); });
        }
        return (ignoresCase ? written.toCaseFolded() : written).normalized(QString::NormalizationForm_C);
    }
};

// Whether a text is these pieces with anything between them.
bool consistsOf(QStringView rest, const QStringList &pieces)
{
    if (pieces.size() == 1 || !rest.startsWith(pieces.first()))
        return pieces.size() == 1 && rest == pieces.first();
    for (qsizetype i = 0; i < pieces.size() - 1; ++i) {
        const qsizetype place = pieces[i].isEmpty() ? 0 : rest.indexOf(pieces[i]);
        if (place < 0)
            return false;
        rest = rest.mid(place + pieces[i].size());
    }
    return rest.endsWith(pieces.last());
}

// Throws std::invalid_argument.
class QueryParser {
public:
    explicit QueryParser(const QString &query)
        : m_query(query)
    {
    }

    KXQualifier whole()
    {
        require(m_query.isValidUtf16());
        const KXQualifier result = alternatives(0);
        require(QStringView(m_query).mid(m_place).trimmed().isEmpty());
        return result;
    }

    bool asksForName = false;

private:
    static constexpr int deepest = 64;

    static void require(bool condition)
    {
        if (!condition)
            throw std::invalid_argument("no query");
    }

    KXQualifier alternatives(int depth)
    {
        QList<KXQualifier> any;
        do {
            QList<KXQualifier> all;
            do
                all << clause(depth);
            while (take("&&").hasMatch());
            any << KXQualifier::all(all);
        } while (take(R"(\|\|)").hasMatch());
        return KXQualifier::any(any);
    }

    KXQualifier clause(int depth)
    {
        require(depth < deepest);
        if (take("!").hasMatch())
            return !clause(depth + 1);
        if (!take(R"(\()").hasMatch())
            return comparison();
        const KXQualifier inner = alternatives(depth + 1);
        require(take(R"(\))").hasMatch());
        return inner;
    }

    KXQualifier comparison()
    {
        static const QHash<QString, KXQualifier::Operator> orders{{"<", KXQualifier::Less},
            {"<=", KXQualifier::LessOrEqual}, {">", KXQualifier::Greater},
            {">=", KXQualifier::GreaterOrEqual}};
        const auto left = take(R"(([\w*:]+)\s*([<>=!]=|[<>=]))");
        const auto right =
            take(R"re((?|"((?:[^"\\]|\\.)*+)"([cdw]*)|'((?:[^'\\]|\\.)*+)'([cdw]*)|([\w.*-]+)))re");
        require(left.hasMatch() && right.hasMatch());

        const SearchAttribute attribute = searchAttributes.value(left.captured(1));
        asksForName |= attribute.key == "name";
        const QString sign = left.captured(2);
        const KXQualifier result = attribute.isNumber ? KXQualifier::keyValue(attribute.key,
                                       orders.value(sign, KXQualifier::Equal), right.captured(1).toDouble())
            : orders.contains(sign)                   ? KXQualifier::any({})
                                    : textTest(attribute, right.captured(1), right.captured(2));
        return sign == "!=" ? !result : result;
    }

    // Of a list, one text is enough.
    static KXQualifier textTest(
        const SearchAttribute &attribute, const QString &pattern, const QString &flags)
    {
        const Folding fold{attribute.ignoresCase || flags.contains('c'), flags.contains('d')};
        QStringList pieces{QString()};
        for (qsizetype i = 0; i < pattern.size(); ++i) {
            if (pattern[i] == '*')
                pieces << QString();
            else
                pieces.last() += pattern[pattern[i] == '\\' ? ++i : i];
        }
        std::ranges::transform(pieces, pieces.begin(), fold);
        return KXQualifier([=](const QVariantMap &facts) {
            const QStringList texts = facts.value(attribute.key, attribute.otherwise).toStringList();
            return std::ranges::any_of(
                texts, [&](const QString &one) { return consistsOf(fold(one), pieces); });
        });
    }

    // What comes next, when it looks like this. To check the whole rest each time would take minutes for the
    // longest queries.
    QRegularExpressionMatch take(const QString &pattern)
    {
        QRegularExpression &expression = m_expressions[pattern];
        if (expression.pattern().isEmpty())
            expression = QRegularExpression("\\s*" + pattern, QRegularExpression::DotMatchesEverythingOption);
        const auto match = expression.match(m_query, m_place, QRegularExpression::NormalMatch,
            QRegularExpression::AnchorAtOffsetMatchOption
                | QRegularExpression::DontCheckSubjectStringMatchOption);
        m_place += match.capturedLength();
        return match;
    }

    const QString m_query;
    qsizetype m_place = 0;
    QHash<QString, QRegularExpression> m_expressions;
};

} // namespace

SearchQuery::SearchQuery(KXQualifier qualifier, bool asksForName)
    : m_qualifier(std::move(qualifier))
    , m_asksForName(asksForName)
{
}

std::optional<SearchQuery> SearchQuery::parse(const QString &query)
{
    try {
        QueryParser parser(query);
        const KXQualifier qualifier = parser.whole();
        return SearchQuery(qualifier, parser.asksForName);
    } catch (const std::invalid_argument &) {
        return std::nullopt;
    }
}

QByteArray SearchQuery::factsOf(const Edits &edits, bool isMovie)
{
    QVariantMap facts;
    const auto add = [&facts](bool isThere, const char *key, const QVariant &value) {
        if (isThere)
            facts[key] = value;
    };
    QStringList tags;
    for (const KXColorTag &tag : edits.tags)
        tags << tag.name;
    add(edits.flagged, "flag", "YES");
    add(edits.rating > 0, "rating", edits.rating);
    add(!edits.keywords.isEmpty(), "keywords", edits.keywords);
    add(!tags.isEmpty(), "tags", tags);
    add(!tags.isEmpty(), "label", KXFinderLabel::labelOfTags(edits.tags));
    add(isMovie, "type", "public.movie");
    return facts.isEmpty() ? QByteArray() : PropertyList::toBinary(facts);
}

bool SearchQuery::matches(const std::string &name, const QByteArray &facts)
{
    if (const auto known = m_answers.constFind(facts); known != m_answers.cend())
        return *known;
    QVariantMap values = facts.isEmpty() ? QVariantMap() : PropertyList::read(facts).toMap();
    for (const char *key : {"rating", "label"})
        values[key] = values.value(key).toDouble();
    values["name"] = QString::fromStdString(name);
    const bool answer = m_qualifier.matches(values);
    if (!m_asksForName)
        m_answers[facts] = answer;
    return answer;
}
