/*
 * Expands rename patterns into file names, turns the tokens of a preset into such a pattern and
 * reduces paths to relative ones. The last test joins the first two steps: a text in a preset has
 * to come through the expansion with its percent signs intact.
 */
#include "RenameScannerHandler.h"
#include "FilenamePresetsController.h"
#include "support.h"

TEST(RenameScannerHandler, MakesNamesFromPatterns)
{
    RenameScannerHandler handler;
    handler.name = "IMG_1";
    handler.separator = "-";
    handler.counter = 7;
    handler.counterDigits = 3;
    handler.date = QDateTime({2026, 3, 1}, {13, 5, 9}); // a Sunday
    // Year, month, day and hour all differ from those of date, so a letter that reads the wrong
    // one shows: %Y gives 2026, %A gives 2027.
    handler.currentDate = QDateTime({2027, 12, 31}, {0, 30, 0});
    // A pattern that ends before its letter stays as written, and an unknown letter loses only its
    // percent sign. Width, precision and one length letter are skipped, so in %lln the second l is
    // the unknown letter and ln remains. 1 March is day 31 + 28 + 1 = 060, and Sunday counts as 1.
    const std::pair<const char *, const char *> cases[] = {
        {"", ""},
        {"photo", "photo"},
        {"photo%", "photo%"},
        {"photo%0", "photo%0"},
        {"photo%5.2h", "photo%5.2h"},
        {"100%% %q%é%🌍", "100% qé🌍"},
        {"%5.2n%hn%-n%lln", "IMG_1IMG_1IMG_1ln"},
        {"%n%T%c", "IMG_1-007"},
        {"%c%c", "007007"},
        {"[%N%E]", "[]"},
        {"%Y%m%d %y %H%M%S %I %j %w", "20260301 26 130509 01 060 1"},
        {"%x %X%/", "2026/03/01 13:05:09/"},
        {"%A%G%g %a %i%o%s", "20271231 27 003000"},
    };
    for (const auto &[pattern, name] : cases)
        EXPECT_EQ(handler.stringWithFormat(pattern).toStdString(), name) << pattern;

    handler.date = {};
    EXPECT_EQ(handler.stringWithFormat("%Y%j%I%w."), ".");
}

TEST(RenameScannerHandler, FillsTheCounterUpToItsDigitsAndCutsNone)
{
    struct Case {
        qint64 counter;
        int digits;
        const char *text;
    };
    // The digits are a minimum: 1234 stays whole at 3 and at 0, and the zeros before 7 end far
    // short of the 40 asked for.
    for (const Case &each :
        {Case{1234, 3, "1234"}, {10, 1, "10"}, {1234, 0, "1234"}, {7, 40, "000000000000000007"}}) {
        RenameScannerHandler handler;
        handler.counter = each.counter;
        handler.counterDigits = each.digits;
        EXPECT_EQ(handler.stringWithFormat("%c"), each.text);
    }
}

TEST(RelativePath, NeverLeavesItsFolder)
{
    EXPECT_EQ(relativePath("/2026//03/a..jpg"), "2026/03/a..jpg");
    // A part that is exactly . or .. is refused wherever it stands, and so is a path without any
    // part.
    for (const char *name : {"../a", "a/../../b", "a/.", "..", "", "/"})
        EXPECT_THROW(relativePath(name), std::invalid_argument) << name;
}

TEST(FilenamePresetsController, TurnsPresetsIntoPatterns)
{
    using Presets = FilenamePresetsController;
    // The tag 7 and the bare number 5 name no token and add nothing. Type 5 drops the year from
    // the image date only; the current date then reads as it does for -1.
    const QVariantList tokens{Presets::token(Presets::Token::Name), "_",
        Presets::token(Presets::Token::ImageDate), Presets::token(Presets::Token::CurrentDate),
        QVariantMap{{"tag", 7}, {"displayName", "?"}}, 5};
    const auto format = [&](int dates) {
        return Presets::formatForPreset({{"tokens", tokens}, {"dateFormatType", dates}});
    };
    EXPECT_EQ(format(2), "%n_%m%d%Y%G%g%A");
    EXPECT_EQ(format(5), "%n_%d%m%A%G%g");
    EXPECT_EQ(format(-1), "%n_%Y%m%d%A%G%g");
    EXPECT_EQ(Presets::separatorFromTag(3), "");

    // A text is one, but for what only stored presets can say.
    RenameScannerHandler handler;
    handler.name = "N";
    handler.date = handler.currentDate = QDateTime({2026, 3, 1}, {13, 5, 9});
    // Without escaping, 100% in front of the name token would make the pattern 100%%n, which
    // expands to 100%n.
    for (const auto &[text, name] : {std::pair("100%", "100%N"), {"%d%n ", "%d%n N"}, {"%% ", "% N"},
             {"%j %w %I %y %a ", "060 1 01 26 26 N"}}) {
        EXPECT_EQ(handler.stringWithFormat(Presets::formatForPreset(
                      {{"tokens", QVariantList{text, Presets::token(Presets::Token::Name)}}})),
            name);
    }
}
