#include "KXQualifier.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include <QRegularExpression>

namespace {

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

std::optional<KXQualifier::Operator> operatorNamed(const QString &name)
{
    static const std::pair<const char *, KXQualifier::Operator> operators[] = {
        {"=", KXQualifier::Equal},
        {"==", KXQualifier::Equal},
        {"!=", KXQualifier::NotEqual},
        {"<>", KXQualifier::NotEqual},
        {"<", KXQualifier::Less},
        {"<=", KXQualifier::LessOrEqual},
        {">", KXQualifier::Greater},
        {">=", KXQualifier::GreaterOrEqual},
        {"contains", KXQualifier::Contains},
        {"like", KXQualifier::Like},
        {"caseInsensitiveLike", KXQualifier::CaseInsensitiveLike},
    };
    const auto found = std::ranges::find_if(
        operators, [&](const auto &known) { return name == QLatin1String(known.first); });
    return found == std::end(operators) ? std::nullopt : std::optional(found->second);
}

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
        const bool isNegated = !take("not\\b").isEmpty();
        const QVariant left = operand();
        if (!left.isValid())
            throw std::invalid_argument("a condition is missing");
        const auto comparison = operatorNamed(take("\\w+|[^\\w\\s'\"%]+"));
        m_isKey = true;
        const QVariant right = operand();
        const QString key = left.toString();
        const KXQualifier result = !comparison ? KXQualifier::any({})
            : m_isKey ? KXQualifier::keyComparison(key, *comparison, right.toString())
                      : KXQualifier::keyValue(key, *comparison, right);
        return isNegated ? !result : result;
    }

    // A quoted text, an argument or a key.
    QVariant operand()
    {
        const QString word = take("'[^']*'?|\"[^\"]*\"?|%[@dfs]|[\\w.#$@]+");
        m_isKey = false;
        if (word.startsWith('%'))
            return m_arguments.isEmpty() ? QVariant() : m_arguments.takeFirst();
        if (word.startsWith('\'') || word.startsWith('"'))
            return word.mid(1).chopped(word.size() > 1 && word.endsWith(word[0]) ? 1 : 0);
        m_isKey = true;
        return word.isEmpty() ? QVariant() : word;
    }

    QString takeConjunction() { return take("(and|or)\\b").toLower(); }

    // What comes next, when it looks like this.
    QString take(const QString &pattern)
    {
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

KXQualifier KXQualifier::keyValue(const QString &key, Operator comparison, const QVariant &value)
{
    return KXQualifier([=](const QVariantMap &object) {
        const QVariant own = valueAt(object, key);
        if (own.isValid())
            return compare(own, comparison, value);
        return comparison == (value.isValid() ? NotEqual : Equal);
    });
}

KXQualifier KXQualifier::keyComparison(const QString &leftKey, Operator comparison, const QString &rightKey)
{
    return KXQualifier([=](const QVariantMap &object) {
        const QVariant left = valueAt(object, leftKey);
        return left.isValid() && compare(left, comparison, valueAt(object, rightKey));
    });
}

KXQualifier KXQualifier::all(const QList<KXQualifier> &qualifiers)
{
    return KXQualifier([=](const QVariantMap &object) {
        return std::ranges::all_of(qualifiers, [&](const KXQualifier &one) { return one.matches(object); });
    });
}

KXQualifier KXQualifier::any(const QList<KXQualifier> &qualifiers)
{
    return KXQualifier([=](const QVariantMap &object) {
        return std::ranges::any_of(qualifiers, [&](const KXQualifier &one) { return one.matches(object); });
    });
}

KXQualifier KXQualifier::operator!() const
{
    return KXQualifier([matches = m_matches](const QVariantMap &object) { return !matches(object); });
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
