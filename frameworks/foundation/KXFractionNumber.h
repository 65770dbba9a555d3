#pragma once

#include <QMetaType>
#include <QString>

// An exact fraction, as exposure times and the like are given. A QVariant that holds one answers toDouble(),
// toInt() and toString().
class KXFractionNumber {
public:
    KXFractionNumber() = default;
    // Reduced, with the sign above. Over zero, the value is zero.
    KXFractionNumber(qint64 numerator, qint64 denominator);
    // The nearest simple one: 3.14159 is 355/113. Zero for what no fraction can hold.
    static KXFractionNumber fromDouble(double value);

    qint64 numerator() const { return m_numerator; }
    qint64 denominator() const { return m_denominator; }

    double toDouble() const;
    qint64 truncated() const;
    // As a photographer writes it: "1/250", "2.8", "10".
    QString toString() const;

    bool operator==(const KXFractionNumber &) const = default;

private:
    qint64 m_numerator = 0;
    qint64 m_denominator = 0;
};

Q_DECLARE_METATYPE(KXFractionNumber)
