#include <thread>

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "GeneralPrefs.h"
#include "MapsPrefs.h"
#include "SlideshowPrefs.h"
#include "SoftwareUpdatePrefs.h"
#include "storedOnlyPrefs.h"
#include "support.h"
#include "timeFormat.h"

namespace fs = std::filesystem;

TEST(Domains, AnswerTheirDefaultsOnAnyThreadAndStoreNone)
{
    TempFolder folder;
    Settings settings(folder / "settings.plist");
    const DisplayPrefs display;
    const BrowserPrefs browser;
    const GeneralPrefs general;
    const MapsPrefs maps;
    const SlideshowPrefs slideshow;
    const SoftwareUpdatePrefs updates;
    const PDFPrefs documents;
    const StoredOnlyPrefs others;

    std::thread([] {
        EXPECT_TRUE(DisplayPrefs::sharedPrefs().syncBrowserViewerWindows());
        EXPECT_FALSE(DisplayPrefs::sharedPrefs().developRAW());
        EXPECT_EQ(BrowserPrefs::sharedPrefs().thumbnailCacheQuality(), 0.8);
        EXPECT_EQ(BrowserPrefs::sharedPrefs().initialPath(), fs::path());
        EXPECT_EQ(GeneralPrefs::sharedPrefs().appearanceStyle(), AppearanceStyle::Dark);
        EXPECT_FALSE(MapsPrefs::sharedPrefs().useCluster());
        EXPECT_EQ(SlideshowPrefs::sharedPrefs().transitionDuration(), 2);
        EXPECT_EQ(SoftwareUpdatePrefs::sharedPrefs().currentUpdateInterval(), std::chrono::hours(7));
    }).join();
    EXPECT_TRUE(settings.values().isEmpty());
}

TEST(Domains, KeepNumbersWithinTheirLimits)
{
    Settings settings("");
    BrowserPrefs browser;
    DisplayPrefs display;
    GeneralPrefs general;
    SlideshowPrefs slideshow;

    settings.setValues({{"ThumbnailCacheQuality", 1.5}, {"HistogramType", 7LL}, {"MapZoom", 0LL},
        {"SlideshowTDuration", 45.0}, {"DeepFolderView", -3LL}, {"ThumbnailSize", 1e300},
        {"Appearance", 9LL}});
    EXPECT_EQ(browser.thumbnailCacheQuality(), 0.8);
    EXPECT_EQ(general.histogramType(), 0);
    EXPECT_EQ(general.mapZoom(), 1);
    EXPECT_EQ(slideshow.transitionDuration(), 30);
    EXPECT_EQ(browser.deepFolderView(), 0);
    EXPECT_EQ(browser.thumbnailSize(), 100);
    EXPECT_EQ(general.appearanceStyle(), AppearanceStyle::Dark);

    display.selectedAnimateImageFrequencyTag.set(-2);
    browser.deepFolderView.set(25);
    general.mapZoom.set(4);
    general.mapZoom.set(0);
    EXPECT_EQ(settings.value("AnimateImageFrequency"), 1);
    EXPECT_EQ(settings.value("DeepFolderView"), 10);
    EXPECT_EQ(settings.value("MapZoom"), 4);
}

TEST(DisplayPrefs, SyncsWindowsOnlyWhenThereIsOneViewer)
{
    Settings settings("");
    DisplayPrefs prefs;
    int news = 0;
    QObject::connect(&prefs.syncBrowserViewerWindows, &SettingBase::changed, [&] { ++news; });
    prefs.singleWindowPreview.set(false);
    EXPECT_FALSE(prefs.syncBrowserViewerWindows());
    EXPECT_EQ(news, 1);
}

TEST(BrowserPrefs, HasTheDetailViewOfThePresentView)
{
    Settings settings("");
    BrowserPrefs prefs;
    settings.setValues({{"BrowserDetailView0", 5LL}, {"BrowserDetailView1", 1LL}, {"BrowserDetailView2", 1LL},
        {"BrowserDetailView3", 0LL}});
    const int expected[] = {0, 0, 1, 1};
    for (int view = 0; view < 4; ++view) {
        EXPECT_EQ(prefs.browserDetailView(view), expected[view]) << view;
    }
}

TEST(BrowserPrefs, KeepsPathsOfAnyBytesAndFollowsTheHomeFolder)
{
    Settings settings("");
    BrowserPrefs prefs;
    const fs::path home = qgetenv("HOME").toStdString();
    prefs.initialPath.set(home / "Pictures");
    EXPECT_EQ(settings.value("InitialPath"), "~/Pictures");
    EXPECT_EQ(prefs.initialPath(), home / "Pictures");

    const fs::path odd = "/photos/caf\xe9";
    prefs.addToUserPlaces(odd);
    prefs.addToUserPlaces("/photos/café");
    prefs.addToUserPlaces(odd);
    EXPECT_THAT(prefs.userPlaces(), testing::ElementsAre(odd, "/photos/café"));
    prefs.removeFromUserPlaces(odd);
    EXPECT_THAT(prefs.userPlaces(), testing::ElementsAre("/photos/café"));
}

TEST(BrowserPrefs, WritesDatesWithTwelveOrTwentyFourHours)
{
    Settings settings("");
    const QLocale before;
    const QDateTime date({2026, 12, 6}, {17, 4, 59, 50});
    // Newer data of languages have a narrow space there.
    const auto shortTime = [&] { return QLocale().toString(date.time(), timeFormat()).simplified(); };
    QLocale::setDefault(QLocale::Swedish);
    EXPECT_EQ(BrowserPrefs().standardDate(date), "dec. 06, 2026 17:04:59");
    QLocale::setDefault(QLocale::English); // where the user has moved to
    {
        BrowserPrefs prefs;
        EXPECT_EQ(prefs.standardDate(date), "Dec 06, 2026 05:04:59 PM");
        EXPECT_EQ(shortTime(), "5:04 PM");
        prefs.enable24Hours.set(true);
        EXPECT_EQ(prefs.standardDate(date), "Dec 06, 2026 17:04:59");
        EXPECT_EQ(shortTime(), "17:04");
        prefs.enable24Hours.set(false);
    }
    QLocale::setDefault(QLocale::Swedish);
    BrowserPrefs prefs;
    EXPECT_EQ(shortTime(), "5:04 EM");
    QLocale::setDefault(before);
}

TEST(GeneralPrefs, KeepsTheStateOfInspectorBlocks)
{
    Settings settings("");
    GeneralPrefs prefs;
    prefs.setSidebarBlockCollapsed("Levels", true);
    prefs.setSidebarBlockText("Tab", "Map");
    EXPECT_TRUE(prefs.isSidebarBlockCollapsed("Levels"));
    prefs.setSidebarBlockCollapsed("Levels", false);
    EXPECT_EQ(settings.value("SidebarCollapsed"), QVariantMap({{"Tab", "Map"}}));
}
