#include "FontsAndColorsPreferencePane.h"
#include "PreferredTheme.h"
#include "support.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QTimer>

namespace {

QAbstractButton *button(QWidget *window, const QString &text)
{
    for (auto *button : window->findChildren<QAbstractButton *>()) {
        if (button->text().remove('&') == text)
            return button;
    }
    ADD_FAILURE() << "no button " << text.toStdString();
    return nullptr;
}

// Clicks the button, and then one in each dialog that comes up.
void click(QWidget *window, const QString &text, QStringList answers = {})
{
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        if (QWidget *dialog = QApplication::activeModalWidget(); dialog && !answers.isEmpty())
            button(dialog, answers.takeFirst())->click();
    });
    timer.start(0);
    button(window, text)->click();
    EXPECT_TRUE(answers.isEmpty());
}

} // namespace

TEST(FontsAndColorsPreferencePane, ChangesACopyOfABuiltInTheme)
{
    Settings settings("");
    GeneralPrefs general;
    FontsAndColorsPrefs prefs;
    FontsAndColorsPreferencePane pane;
    prefs.themes.select("Default");
    const QString box = "Draw a border";

    click(&pane, box, {"Cancel"});
    EXPECT_FALSE(prefs.drawsThumbnailBorder());
    EXPECT_FALSE(button(&pane, box)->isChecked());
    click(&pane, "Delete", {"Ok"});
    EXPECT_EQ(prefs.themes.selectedName(), "Default");

    click(&pane, box, {"Make Copy", "OK"});
    EXPECT_EQ(prefs.themes.selectedName(), "Copy of Default");
    EXPECT_TRUE(prefs.drawsThumbnailBorder());
    prefs.themes.select("Default");
    EXPECT_FALSE(button(&pane, box)->isChecked());

    prefs.themes.select("Copy of Default");
    for (const char *answer : {"Cancel", "Delete"}) {
        EXPECT_TRUE(prefs.themes.names().contains("Copy of Default"));
        click(&pane, "Delete", {answer});
    }
    EXPECT_FALSE(prefs.themes.names().contains("Copy of Default"));
}

TEST(FontsAndColorsPreferencePane, MakesTheProgramLightOrDarkAtOnce)
{
    Settings settings("");
    GeneralPrefs general;
    FontsAndColorsPrefs prefs;
    const PreferredTheme theme;
    FontsAndColorsPreferencePane pane;
    EXPECT_TRUE(appearanceIsDark());
    click(&pane, "Light");
    EXPECT_FALSE(appearanceIsDark());
}
