#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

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
    // Of one "is equal" for each entry.
    static KXQualifier matchAll(const QVariantMap &values);
    static KXQualifier matchAny(const QVariantMap &values);
    KXQualifier operator!() const;

    // What a qualifier was made of. None for one of a test.
    struct Terms {
        enum Kind { KeyValue, KeyComparison, And, Or, Not } kind;
        QString key = {};
        Operator comparison = Equal;
        QVariant value = {}; // or the right key
        std::vector<KXQualifier> qualifiers = {};
    };
    const Terms *terms() const { return m_terms.get(); }

    // "=", "like" and so on. The first six are the relational ones.
    static QStringList allOperators();
    static QString nameOf(Operator comparison);
    static std::optional<Operator> operatorNamed(const QString &name);

    // "rating >= %@ and not name like 'IMG*'": keys on the left; keys, quoted texts or arguments on the
    // right. "and" and "or" group from left to right. A comparison that makes no sense never matches, and a
    // text that ends too early throws std::invalid_argument, as does a conversion but %@, %d, %f, %s
    // and %%. Within a key these stand for their argument's text. "(int)'3'" converts a value to the type
    // named.
    static KXQualifier withFormat(const QString &format, const QVariantList &arguments = {});

    bool matches(const QVariantMap &object) const { return m_matches(object); }
    QList<QVariantMap> filtered(const QList<QVariantMap> &objects) const;

private:
    KXQualifier(Terms terms, Test matches);

    Test m_matches;
    std::shared_ptr<const Terms> m_terms;
};
