#include "SearchQuery.h"

#include "Edits.h"
#include "smartFolderOptions.h"

#include <gtest/gtest.h>

namespace {

// The first letters of the files that a query finds.
std::string found(const QString &text)
{
    static const auto files = [] {
        std::vector<std::pair<std::string, Edits>> files(5);
        files[0].first = "a.jpg";
        files[1].first = "b Cafe\u0301.jpg";
        files[1].second.rating = 3;
        files[1].second.flagged = true;
        files[2].first = "c.png";
        files[2].second.rating = 5;
        files[2].second.keywords = QStringList{"Sea", "12\" \\disc"};
        files[3].first = "d.jpg";
        files[3].second.tags = {{"Red", 6}, {"E\u0301te\u0301", 0}};
        files[3].second.keywords = QStringList{"sea"};
        files[4].first = "e.jpg";
        files[4].second.tags = {{"Blue", 4}};
        return files;
    }();
    auto query = SearchQuery::parse(text);
    std::string letters = query ? "" : "no query";
    for (const auto &[name, edits] : files) {
        if (query && query->matches(name, SearchQuery::factsOf(edits, false)))
            letters += name.front();
    }
    return letters;
}

QString queryFor(const QVariantMap &options)
{
    return smartFolderOptions::queryOf(smartFolderOptions::withQuery(options));
}

} // namespace

TEST(SearchQueryTest, OptionsFindWhatTheySay)
{
    const QVariantList redAndBlue{6, 0, 4, 99};
    const std::pair<QVariantMap, std::string> cases[] = {
        {{{"masterOp", 2}}, "no query"},
        {{{"labelEnabled", true}, {"colorTags", QVariantList{0}}, {"label", 6}}, "no query"},
        {{{"flaggedEnabled", "Y"}}, "b"},
        {{{"flaggedEnabled", "Y"}, {"FlaggedValue", "0"}}, "acde"},
        {{{"ratingEnabled", 1}, {"ratingOp", "<"}, {"rating", "5"}}, "abde"},
        {{{"ratingEnabled", 1}, {"ratingOp", "= 0 || kMDItemStarRating ="}, {"rating", 5}}, "c"},
        {{{"labelEnabled", true}, {"colorTags", redAndBlue}}, "de"},
        {{{"labelEnabled", true}, {"colorTags", redAndBlue}, {"labelOp", 0}}, "abc"},
        {{{"masterOp", 1}, {"flaggedEnabled", true}, {"labelEnabled", true}, {"label", 6}}, ""},
        {{{"masterOp", 2}, {"flaggedEnabled", true}, {"labelEnabled", true}, {"label", 6}}, "ace"},
        {{{"keywordsEnabled", true}, {"keywords", " sea;; x,"}}, "cd"},
        {{{"keywordsEnabled", true}, {"keywords", "sea, 12\" \\disc"}, {"keywordsOp", 1}}, "c"},
        {{{"keywordsEnabled", true}, {"keywords", "x\" || kMDItemFSName == \"*"}}, ""},
        {{{"tagsEnabled", true}, {"tags", "\u00c9t\u00e9"}}, "d"},
        {{{"filenameEnabled", true}, {"filename", "caf\u00c9"}}, "b"},
        {{{"filenameEnabled", true}, {"filename", "a."}, {"filenameOp", 4}}, "a"},
        {{{"filenameEnabled", true}, {"filename", "png"}, {"filenameOp", 5}}, "c"},
        {{{"filenameEnabled", true}, {"filename", "a.jpg"}, {"filenameOp", 0}}, "bcde"},
    };
    for (const auto &[options, expected] : cases)
        EXPECT_EQ(found(queryFor(options)), expected) << queryFor(options).toStdString();
}

TEST(SearchQueryTest, WritesTheStoredText)
{
    EXPECT_EQ(queryFor({{"masterOp", 2}, {"flaggedEnabled", true}, {"ratingEnabled", true},
                  {"ratingOp", ">="}, {"rating", 3}}),
        "!(kMDItemVoskFlagTag == YES || kMDItemStarRating >= '3')");
}

TEST(SearchQueryTest, ReadsTheQueriesOfOthers)
{
    const std::pair<QString, std::string> cases[] = {
        {"(kMDItemContentTypeTree = 'public.image') && (kMDItemDisplayName = \"*CAFE*\"cdw)", "b"},
        {"kMDItemStarRating=5 || kMDItemStarRating=3 && kMDItemVoskFlagTag=NO", "c"},
        {"kMDItemUnknown == 1", ""},
        {"kMDItemFSName == \"a.jpg*.jpg\"", ""},
        {"kMDItemFSName == \"open", "no query"},
        {"(kMDItemStarRating = 5", "no query"},
        {"kMDItemStarRating = 5)", "no query"},
        {QString(100'000, '('), "no query"},
    };
    for (const auto &[query, expected] : cases)
        EXPECT_EQ(found(query), expected) << query.left(80).toStdString();
}

// As large as a file with a smart folder may be.
TEST(SearchQueryTest, ReadsALongQueryInAMoment)
{
    const QString clause = "kMDItemStarRating == 4 || ";
    EXPECT_EQ(found(clause.repeated(40'000) + "kMDItemStarRating == 5"), "c");
}
