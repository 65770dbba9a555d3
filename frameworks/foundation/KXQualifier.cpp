/*
 * Builds conditions as closures over a QVariantMap and reads them from text. Each factory makes a
 * pair: the closure, which alone decides what matches, and the terms, which only describe it; the
 * two must say the same. The parser takes its text apart from the front and calls these same
 * factories, joining clauses with all() and any(). Values are looked up by key path when a
 * condition is tested, and compare() then applies the operator.
 */
#include "KXQualifier.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include <QRegularExpression>

namespace {

// A step into something that isn't a map finds an empty one, so a path that breaks off anywhere
// gives an invalid value and no error.
QVariant valueAt(const QVariantMap &object, const QString &keyPath)
{
    QVariant value = object;
    for (const QString &key : keyPath.split('.'))
        value = value.toMap().value(key);
    return value;
}

bool isLike(const QString &text, const QString &pattern, Qt::CaseSensitivity letterCase)
{
    QString expression = QRegularExpression::escape(pattern);
    // Escaping comes first, so that only the two wildcards get a meaning: "IMG*.jpg" becomes
    // "IMG\*\.jpg" and then "IMG.*\.jpg". The pattern has to fit the whole text.
    expression.replace("\\*", ".*").replace("\\?", ".");
    QRegularExpression::PatternOptions options = QRegularExpression::DotMatchesEverythingOption;
    options.setFlag(QRegularExpression::CaseInsensitiveOption, letterCase == Qt::CaseInsensitive);
    return QRegularExpression(QRegularExpression::anchoredPattern(expression), options)
        .match(text)
        .hasMatch();
}

bool contains(const QVariant &whole, const QVariant &part)
{
    return whole.typeId() == QMetaType::QString ? whole.toString().contains(part.toString())
                                                : whole.toList().contains(part);
}

bool compare(const QVariant &left, KXQualifier::Operator comparison, const QVariant &right)
{
    // Values that can't be ordered, such as a text and a number, give an unordered result, for
    // which all four comparisons below are false.
    const QPartialOrdering order = QVariant::compare(left, right);
    switch (comparison) {
    case KXQualifier::Equal:
        return left == right;
    case KXQualifier::NotEqual:
        return left != right;
    case KXQualifier::Less:
        return order < 0;
    case KXQualifier::LessOrEqual:
        return order <= 0;
    case KXQualifier::Greater:
        return order > 0;
    case KXQualifier::GreaterOrEqual:
        return order >= 0;
    case KXQualifier::Contains:
        return contains(left, right);
    case KXQualifier::Like:
        return isLike(left.toString(), right.toString(), Qt::CaseSensitive);
    case KXQualifier::CaseInsensitiveLike:
        return isLike(left.toString(), right.toString(), Qt::CaseInsensitive);
    }
    return false;
}

// nameOf() uses what it finds without a check, so every operator needs an entry. operatorNamed()
// relies on allOperators() keeping this order.
constexpr std::pair<const char *, KXQualifier::Operator> operatorNames[] = {
    {"=", KXQualifier::Equal},
    {"!=", KXQualifier::NotEqual},
    {"<=", KXQualifier::LessOrEqual},
    {"<", KXQualifier::Less},
    {">=", KXQualifier::GreaterOrEqual},
    {">", KXQualifier::Greater},
    {"contains", KXQualifier::Contains},
    {"like", KXQualifier::Like},
    {"caseInsensitiveLike", KXQualifier::CaseInsensitiveLike},
};

QList<KXQualifier> equalities(const QVariantMap &values)
{
    QList<KXQualifier> result;
    for (auto entry = values.begin(); entry != values.end(); ++entry)
        result.append(KXQualifier::keyValue(entry.key(), KXQualifier::Equal, entry.value()));
    return result;
}

// Reads one clause after another, each with an optional "not", a left operand, an operator, an
// optional type and a right operand. Every take() removes what it has matched, so the order of the
// calls is the grammar.
class Parser {
public:
    Parser(const QString &format, const QVariantList &arguments)
        : m_rest(format)
        , m_arguments(arguments)
    {
    }

    KXQualifier qualifier()
    {
        QList<KXQualifier> clauses{clause()};
        QString conjunction;
        for (QString next = takeConjunction(); !next.isEmpty(); next = takeConjunction()) {
            // A change of conjunction closes the group so far: "a = b or c = d and e = f" becomes
            // all(any(a = b, c = d), e = f). A run of the same conjunction stays one flat list.
            if (next != conjunction && clauses.size() > 1)
                clauses = {joined(conjunction, clauses)};
            conjunction = next;
            clauses.append(clause());
        }
        return clauses.size() == 1 ? clauses.first() : joined(conjunction, clauses);
    }

private:
    static KXQualifier joined(const QString &conjunction, const QList<KXQualifier> &clauses)
    {
        return conjunction == "and" ? KXQualifier::all(clauses) : KXQualifier::any(clauses);
    }

    KXQualifier clause()
    {
        // The word boundary keeps a key such as "notes" whole.
        const bool isNegated = !take("not\\b").isEmpty();
        const QVariant left = operand();
        if (!left.isValid())
            throw std::invalid_argument("a condition is missing");
        // Signs end before a quote, a percent sign or a parenthesis, so ">=%@" needs no space. The
        // name is looked up with its letter case.
        const auto comparison = KXQualifier::operatorNamed(take("\\w+|[^\\w\\s'\"%(]+"));
        const QString cast = take("\\(\\w+\\)");
        QVariant right = operand();
        if (!cast.isEmpty()) {
            right.convert(QMetaType::fromName(cast.mid(1).chopped(1).toUtf8()));
            // A converted operand is a value even without quotes: "(int)3" is the number 3, while
            // a bare 3 is the key "3".
            m_isKey = false;
        }
        const QString key = left.toString();
        // By now m_isKey tells of the right operand, as each call of operand() sets it anew. An
        // unknown operator becomes an empty any(), which matches nothing.
        const KXQualifier result = !comparison ? KXQualifier::any({})
            : m_isKey ? KXQualifier::keyComparison(key, *comparison, right.toString())
                      : KXQualifier::keyValue(key, *comparison, right);
        return isNegated ? !result : result;
    }

    // A quoted text, an argument or a key.
    QVariant operand()
    {
        const QString word = take("'[^']*'?|\"[^\"]*\"?|(%.?|[\\w.#$@])+");
        m_isKey = false;
        // The closing quote may be missing, and a lone quote is an empty text. The size is tested
        // since there the one quote is both start and end.
        if (word.startsWith('\'') || word.startsWith('"'))
            return word.mid(1).chopped(word.size() > 1 && word.endsWith(word[0]) ? 1 : 0);
        // A conversion that stands alone gives the argument itself, with its type. Within a longer
        // word only its text is used: "IMG%d" with 7 is "IMG7".
        if (word.size() == 2 && word[0] == '%')
            return converted(word[1]);
        m_isKey = !word.contains('%');
        QString result;
        // A percent sign at the very end passes a null character on, which converted() rejects.
        for (qsizetype i = 0; i < word.size(); ++i)
            result += word[i] != '%' ? QString(word[i])
                                     : converted(++i < word.size() ? word[i] : QChar()).toString();
        return word.isEmpty() ? QVariant() : result;
    }

    QVariant converted(QChar conversion)
    {
        if (conversion == '%')
            return QStringLiteral("%");
        if (!QStringLiteral("@dfs").contains(conversion))
            throw std::invalid_argument("unrecognized character in the conversion specification");
        // Arguments are used up in the order of the text, whichever letter asks for them.
        return m_arguments.isEmpty() ? QVariant() : m_arguments.takeFirst();
    }

    QString takeConjunction() { return take("(and|or)\\b").toLower(); }

    // What comes next, when it looks like this.
    QString take(const QString &pattern)
    {
        // The group keeps the alternatives of a pattern behind the anchor, and leaves the leading
        // spaces out of the answer. Without a match, nothing is removed and the answer is empty.
        const QRegularExpression expression(
            "^\\s*(?<word>" + pattern + ")", QRegularExpression::CaseInsensitiveOption);
        const auto match = expression.match(m_rest);
        m_rest.remove(0, match.capturedLength());
        return match.captured("word");
    }

    QString m_rest;
    QVariantList m_arguments;
    bool m_isKey = false; // the last operand
};

} // namespace

// Copies of a qualifier share their terms, which are constant once made.
KXQualifier::KXQualifier(Terms terms, Test matches)
    : m_matches(std::move(matches))
    , m_terms(std::make_shared<Terms>(std::move(terms)))
{
}

KXQualifier KXQualifier::keyValue(const QString &key, Operator comparison, const QVariant &value)
{
    return KXQualifier({Terms::KeyValue, key, comparison, value}, [=](const QVariantMap &object) {
        const QVariant own = valueAt(object, key);
        if (own.isValid())
            return compare(own, comparison, value);
        // A missing value equals only an invalid one. Without a "rating", "not equal to 3"
        // matches, but "less than 3" doesn't.
        return comparison == (value.isValid() ? NotEqual : Equal);
    });
}

KXQualifier KXQualifier::keyComparison(const QString &leftKey, Operator comparison, const QString &rightKey)
{
    return KXQualifier({Terms::KeyComparison, leftKey, comparison, rightKey}, [=](const QVariantMap &object) {
        const QVariant left = valueAt(object, leftKey);
        // Unlike in keyValue(), a missing left value matches nothing here, not even NotEqual.
        return left.isValid() && compare(left, comparison, valueAt(object, rightKey));
    });
}

KXQualifier KXQualifier::all(const QList<KXQualifier> &qualifiers)
{
    // With an empty list this matches every object, and any() none.
    return KXQualifier({.kind = Terms::And, .qualifiers = {qualifiers.begin(), qualifiers.end()}},
        [=](const QVariantMap &object) {
            return std::ranges::all_of(
                qualifiers, [&](const KXQualifier &one) { return one.matches(object); });
        });
}

KXQualifier KXQualifier::any(const QList<KXQualifier> &qualifiers)
{
    return KXQualifier({.kind = Terms::Or, .qualifiers = {qualifiers.begin(), qualifiers.end()}},
        [=](const QVariantMap &object) {
            return std::ranges::any_of(
                qualifiers, [&](const KXQualifier &one) { return one.matches(object); });
        });
}

KXQualifier KXQualifier::matchAll(const QVariantMap &values)
{
    // A single entry is answered as a plain comparison, without a group around it in terms().
    return values.size() == 1 ? equalities(values).first() : all(equalities(values));
}

KXQualifier KXQualifier::matchAny(const QVariantMap &values)
{
    return values.size() == 1 ? equalities(values).first() : any(equalities(values));
}

KXQualifier KXQualifier::operator!() const
{
    // Captures a copy of the test, not this object, so the result may outlive it.
    return KXQualifier({.kind = Terms::Not, .qualifiers = {*this}},
        [matches = m_matches](const QVariantMap &object) { return !matches(object); });
}

KXQualifier KXQualifier::withFormat(const QString &format, const QVariantList &arguments)
{
    return Parser(format, arguments).qualifier();
}

QList<QVariantMap> KXQualifier::filtered(const QList<QVariantMap> &objects) const
{
    QList<QVariantMap> result;
    std::ranges::copy_if(objects, std::back_inserter(result), m_matches);
    return result;
}

QStringList KXQualifier::allOperators()
{
    QStringList names;
    for (const auto &[name, comparison] : operatorNames)
        names.append(name);
    return names;
}

QString KXQualifier::nameOf(Operator comparison)
{
    return std::ranges::find(operatorNames, comparison, [](const auto &known) {
        return known.second;
    })->first;
}

std::optional<KXQualifier::Operator> KXQualifier::operatorNamed(const QString &name)
{
    const auto index = allOperators().indexOf(name == "==" ? "=" : name == "<>" ? "!=" : name);
    return index < 0 ? std::nullopt : std::optional(operatorNames[index].second);
}
