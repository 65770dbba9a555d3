#include "KXQualifier.h"
#include "support.h"

TEST(KXQualifier, MatchesAsWritten)
{
    const QVariantMap picture{{"name", "IMG_1.JPG"}, {"rating", 3}, {"limit", 2.5},
        {"tags", QVariantList{"sea"}}, {"camera", QVariantMap{{"model", "X"}}}};
    const struct {
        const char *format;
        QVariantList arguments;
        bool matches;
    } cases[] = {
        {"rating = %@", {3}, true},
        {"rating>=%@", {4}, false},
        {"rating > limit", {}, true},
        {"rating > (int)'2'", {}, true},
        {"ra%s = %d", {"ting", 3}, true},
        {"name = IMG_%d.JPG", {1}, true},
        {"name = IMG_%d.JPG", {2}, false},
        {"rating > 'limit'", {}, false},
        {"camera.model = 'X'", {}, true},
        {"tags contains \"sea\"", {}, true},
        {"name like 'img*'", {}, false},
        {"name caseInsensitiveLike 'img_?.jpg'", {}, true},
        {"not name like 'img*' and rating <> %d", {3}, false},
        {"missing = 'x'", {}, false},
        {"missing != 'x'", {}, true},
        {"missing > limit", {}, false},
        {"rating resembles 'x'", {}, false},
        // From left to right: ((no and no) or yes) and no.
        {"rating = 'a' AND rating = 'a' or limit < rating and rating = 'a'", {}, false},
        {"rating = 'a' and rating = 'a' or limit < rating", {}, true},
        {"limit < rating or limit < rating and rating = 'a'", {}, false},
    };
    for (const auto &c : cases)
        EXPECT_EQ(KXQualifier::withFormat(c.format, c.arguments).matches(picture), c.matches) << c.format;
    EXPECT_THROW(KXQualifier::withFormat("rating = 'a' and "), std::invalid_argument);
    EXPECT_TRUE(KXQualifier::all({}).matches(picture));
    EXPECT_FALSE(KXQualifier::any({}).matches(picture));
}

TEST(KXQualifier, TellsWhatItIsMadeOf)
{
    const QVariantMap wanted{{"name", "a"}, {"rating", 3}};
    EXPECT_FALSE(KXQualifier::matchAll(wanted).matches({{"name", "a"}, {"rating", 2}}));
    EXPECT_TRUE(KXQualifier::matchAny(wanted).matches({{"name", "a"}, {"rating", 2}}));
    EXPECT_TRUE(KXQualifier::matchAll(wanted).matches(wanted));

    const KXQualifier parsed = KXQualifier::withFormat("a = b or not c <> 100%%");
    ASSERT_EQ(parsed.terms()->kind, KXQualifier::Terms::Or);
    const KXQualifier::Terms &negated = *parsed.terms()->qualifiers.at(1).terms()->qualifiers.at(0).terms();
    EXPECT_EQ(negated.key + KXQualifier::nameOf(negated.comparison) + negated.value.toString(), "c!=100%");
    EXPECT_THROW(KXQualifier::withFormat("a = %x"), std::invalid_argument);
}
