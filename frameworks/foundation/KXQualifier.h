#pragma once

#include <functional>

#include <QVariant>

// A condition on objects, whose values stand under keys. "camera.model" is the value "model" of the value
// "camera".
class KXQualifier {
public:
    enum Operator {
        Equal,
        NotEqual,
        Less,
        LessOrEqual,
        Greater,
        GreaterOrEqual,
        Contains,
        Like,
        CaseInsensitiveLike
    };

    using Test = std::function<bool(const QVariantMap &)>;
    explicit KXQualifier(Test matches)
        : m_matches(std::move(matches))
    {
    }

    static KXQualifier keyValue(const QString &key, Operator comparison, const QVariant &value);
    static KXQualifier keyComparison(const QString &leftKey, Operator comparison, const QString &rightKey);
    static KXQualifier all(const QList<KXQualifier> &qualifiers);
    static KXQualifier any(const QList<KXQualifier> &qualifiers);
    KXQualifier operator!() const;

    // "rating >= %@ and not name like 'IMG*'": keys on the left; keys, quoted texts or arguments on the
    // right. "and" and "or" group from left to right. A comparison that makes no sense never matches, and a
    // text that ends too early throws std::invalid_argument.
    static KXQualifier withFormat(const QString &format, const QVariantList &arguments = {});

    bool matches(const QVariantMap &object) const { return m_matches(object); }
    QList<QVariantMap> filtered(const QList<QVariantMap> &objects) const;

private:
    Test m_matches;
};
