#include "NumberField.h"
#include "support.h"

#include <QTest>

TEST(NumberField, TakesPointAndCommaInEachLanguage)
{
    for (const QLocale::Language language : {QLocale::English, QLocale::German}) {
        for (const char *text : {"-0.25", "-0,25"}) {
            NumberField field(-1, 1, 2);
            field.setLocale(language);
            field.selectAll();
            QTest::keyClicks(&field, text);
            field.interpretText();
            EXPECT_EQ(field.value(), -0.25)
                << text << " in " << QLocale::languageToString(language).toStdString();
        }
    }
}
