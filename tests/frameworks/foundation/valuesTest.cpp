/*
 * Checks the conversion of fractions, sizes and dates to and from what people and cameras write.
 * Tables pair an input with its expected result, and most rows stand for an edge: ties, overflow,
 * a missing part or one out of range.
 */
#include "KXFractionNumber.h"
#include "KXSizeFormatter.h"
#include "dateFromIso8601.h"
#include "freeNames.h"
#include "support.h"

#include <QVariant>

TEST(KXFractionNumber, ReducesAndReadsAsPhotographersWrite)
{
    // 2/3 becomes a decimal while 1/3 stays a fraction, and 9/4 = 2.25 is shown as 2.2. A
    // denominator of 0 gives 0. The lowest qint64 has no positive counterpart, so its negation
    // ends at the highest one.
    const struct {
        qint64 numerator, denominator;
        const char *text;
        double value;
    } cases[] = {
        {1, 250, "1/250", 0.004},
        {14, 5, "2.8", 2.8},
        {9, 4, "2.2", 2.25},
        {2, 3, "0.7", 2.0 / 3},
        {3, 40, "3/40", 0.075},
        {1, 3, "1/3", 1.0 / 3},
        {10, 5, "2", 2},
        {-7, 7, "-1", -1},
        {3, -6, "-1/2", -0.5},
        {0, 5, "0", 0},
        {5, 0, "0", 0},
        {std::numeric_limits<qint64>::min(), -1, "9223372036854775807", 9223372036854775807.0},
    };
    for (const auto &[numerator, denominator, text, value] : cases) {
        const QVariant number = QVariant::fromValue(KXFractionNumber(numerator, denominator));
        EXPECT_EQ(number.toString().toStdString(), text);
        EXPECT_DOUBLE_EQ(number.toDouble(), value);
    }
    EXPECT_EQ(KXFractionNumber(6, 8), KXFractionNumber(-3, -4));
    // -3.5 is cut towards zero, not rounded to -4.
    EXPECT_EQ(QVariant::fromValue(KXFractionNumber(-7, 2)).toInt(), -3);
}

TEST(KXSizeFormatter, CutsDecimalUnits)
{
    // A unit starts above 1000 of the one before, and digits are cut: 999,999 gives 999 KB, and
    // 1.005 MB loses its 5 and then its zeros. GB is the last unit.
    const std::pair<qint64, const char *> cases[] = {{0, "0 bytes"}, {1000, "1000 bytes"}, {1001, "1 KB"},
        {2000, "2 KB"}, {999'999, "999 KB"}, {1'050'000, "1.05 MB"}, {1'005'000, "1 MB"},
        {1'050'000'000, "1.05 GB"}, {1'500'000'000, "1.50 GB"}, {4'000'000'000'000, "4000 GB"}};
    for (const auto &[bytes, text] : cases)
        EXPECT_EQ(KXSizeFormatter::string(bytes).toStdString(), text);
}

TEST(DateFromIso8601, ReadsWhatCamerasWrite)
{
    // An offset is subtracted, so 10:20 at -05:30 is 15:50 UTC; without one the time is local.
    // Parts too large are first limited on their own, 24:00:61 to 23:00:59. February 31 then runs
    // on to March 3.
    const std::pair<const char *, QDateTime> cases[] = {
        {"2019-03-07T10:20:30Z", {{2019, 3, 7}, {10, 20, 30}, Qt::UTC}},
        {"2019-03-07T10:20:30+02:00", {{2019, 3, 7}, {8, 20, 30}, Qt::UTC}},
        {"2019-03-07T10:20:30.1239-05:30", {{2019, 3, 7}, {15, 50, 30, 123}, Qt::UTC}},
        {"2019-03-07T10:20", {{2019, 3, 7}, {10, 20}}},
        {"2019-13-40T00:00:00", {{2019, 12, 31}, {0, 0}}},
        {"2019-02-31T24:00:61", {{2019, 3, 3}, {23, 0, 59}}},
        {"9:20:30", {{1, 1, 1}, {9, 20, 30}}},
        {"T10:20:30Z", {{1, 1, 1}, {10, 20, 30}, Qt::UTC}},
    };
    for (const auto &[text, date] : cases)
        EXPECT_EQ(dateFromIso8601(text), date) << text;
    // A time needs its minutes, an offset its colon and fewer than 24 hours, and nothing may
    // follow.
    for (const char *text : {"", "2019", "2019-03-07", "2019-03-07T", "2019-03-07T10",
             "2019-03-07T10:20:30+0100", "2019-03-07T10:20:30+24:00", "2019-03-07T10:20.5",
             "2019-03-07T10:20:30Z ", "99999999999-01-01T00:00", "yesterday"})
        EXPECT_FALSE(dateFromIso8601(text)) << text;
}

TEST(KXFractionNumber, IsTheSimpleOneNearADouble)
{
    // 3.14159 shows that near is enough, since 355/113 is 3.1415929. What is too large for a
    // qint64 gives the default fraction.
    const std::pair<double, KXFractionNumber> cases[] = {{0.5, {1, 2}}, {-1.25, {-5, 4}}, {0.1, {1, 10}},
        {3.14159, {355, 113}}, {7, {7, 1}}, {0.75, {3, 4}}, {0.004, {1, 250}}, {1e-300, {0, 1}}, {1e300, {}}};
    for (const auto &[value, fraction] : cases)
        EXPECT_EQ(KXFractionNumber::fromDouble(value), fraction) << value;
}
