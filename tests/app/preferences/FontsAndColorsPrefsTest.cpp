#include "FontsAndColorsPrefs.h"
#include "PropertyList.h"
#include "programFolders.h"
#include "support.h"
#include "theme.h"

namespace fs = std::filesystem;

namespace {

class FontsAndColors : public testing::Test {
protected:
    FontsAndColors() { fs::remove(themesFile); }
    ~FontsAndColors() override { fs::remove(themesFile); }

    const fs::path themesFile = programFolders::data() / "Themes.plist";
    Settings settings{""};
};

} // namespace

TEST_F(FontsAndColors, StartWithAThemeToChangeAtWill)
{
    FontsAndColorsPrefs prefs;
    EXPECT_EQ(prefs.themes.selectedName(), "User Theme");
    EXPECT_FALSE(prefs.themes.isSelectedBuiltIn());
    EXPECT_EQ(prefs.thumbnailBgColor(), QColor(128, 128, 128));
    EXPECT_TRUE(settings.values().isEmpty());
}

TEST_F(FontsAndColors, KeepChangesThroughRenamingCopyingAndRestarts)
{
    {
        FontsAndColorsPrefs prefs;
        prefs.previewBgColor.set(QColor(1, 2, 3));
        prefs.themes.renameSelected("Mine");
        prefs.previewBgColor.set(QColor(4, 5, 6));
        prefs.themes.duplicateSelected("Copy");
        prefs.previewBgColor.set(QColor(7, 8, 9));
        prefs.themes.select("Mine");
        EXPECT_EQ(prefs.previewBgColor(), QColor(4, 5, 6));
        prefs.previewBgPattern.set(QString(qgetenv("HOME")) + "/a.png");
    }
    FontsAndColorsPrefs prefs;
    EXPECT_EQ(prefs.themes.selectedName(), "Mine");
    EXPECT_EQ(prefs.previewBgColor(), QColor(4, 5, 6));
    EXPECT_EQ(prefs.previewBgPattern(), QString(qgetenv("HOME")) + "/a.png");
    prefs.themes.select("Copy");
    EXPECT_EQ(prefs.previewBgColor(), QColor(7, 8, 9));
    EXPECT_EQ(prefs.previewBgPattern(), QString());
    prefs.themes.deleteSelected();
    EXPECT_EQ(prefs.themes.selectedName(), "Default");
}

TEST_F(FontsAndColors, ReachTheFileByThemselves)
{
    FontsAndColorsPrefs prefs;
    prefs.drawsCheckerboard.set(true);
    EXPECT_TRUE(waitFor([this] { return fs::exists(themesFile); }));
    EXPECT_EQ(PropertyList::load(themesFile),
        QVariantList{QVariantMap({{"name", "User Theme"}, {"DrawCheckerboard", true}})});
}

TEST_F(FontsAndColors, OfBuiltInThemesNeverChange)
{
    FontsAndColorsPrefs prefs;
    prefs.themes.select("Default");
    const QStringList names = prefs.themes.names();
    EXPECT_TRUE(prefs.themes.isSelectedBuiltIn());
    prefs.themes.renameSelected("Mine");
    prefs.themes.deleteSelected();
    EXPECT_EQ(prefs.themes.names(), names);
    prefs.themes.duplicateSelected("Mine");
    EXPECT_FALSE(prefs.themes.isSelectedBuiltIn());
    EXPECT_FALSE(settings.value("ThemeName").toString().isEmpty());
}

TEST_F(FontsAndColors, HaveOwnColorsWhileTheProgramIsDark)
{
    FontsAndColorsPrefs prefs;
    const QPalette before = QApplication::palette();
    QApplication::setPalette(lightPalette());
    EXPECT_EQ(prefs.sidebarBgColor(), QColor(227, 227, 227));
    QApplication::setPalette(darkPalette());
    EXPECT_EQ(prefs.sidebarBgColor(), QColor(66, 66, 66));
    QApplication::setPalette(before);
}
