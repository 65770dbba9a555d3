#include "BrowsingTest.h"

#include <csignal>
#include <deque>

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

class QuittingTest : public BrowsingTest {
protected:
    // Pastes a folder with a large film. The copy has begun, and goes on when the answer is let go.
    std::unique_ptr<HeldFile> beginCopy(uintmax_t size) const
    {
        fs::create_directory(holiday);
        writeFile(holiday / "film.mov", "");
        fs::resize_file(holiday / "film.mov", size);
        auto film = std::make_unique<HeldFile>(holiday / "film.mov");
        putOnClipboard("file://" + holiday.string(), "text/uri-list");
        press("ctrl+v");
        EXPECT_TRUE(comesTrue([&] { return film->isWaitedFor(); }));
        EXPECT_NE(namesIn(photos), names);
        return film;
    }

    static void expectNoWindow()
    {
        EXPECT_TRUE(
            comesTrue([] { return output("(xdotool search --onlyvisible --class Vosk || true)").empty(); }));
    }

    // No question comes, and the thumbnails' database is sound.
    void expectCleanStart()
    {
        start("", "Pictures");
        expectNames(names);
        EXPECT_EQ(quit(), 0) << readFile(home / ".messages");
        const std::string database = quoted(home / ".XDG_CACHE_HOME/org.vosk.vosk/thumbs.db");
        EXPECT_EQ(output("sqlite3 -readonly " + database + " 'pragma integrity_check'"), "ok\n");
    }

    void crash()
    {
        kill(SIGSEGV);
        EXPECT_NE(wait(), 0);
    }

    const fs::path holiday = home / "Holiday";
    const std::string names = namesIn(photos);
};

} // namespace

TEST_F(QuittingTest, KeepsTheEditsOfTheLastMoment)
{
    start(photos, "Pictures");
    select("apple");
    press("alt+4 ctrl+r ctrl+q");
    EXPECT_EQ(wait(), 0);
    EXPECT_THAT(
        attributesOf(photos / "apple.jpg"), testing::ContainsRegex("StarRating <real>4.*Orientation.*6"));
    expectCleanStart();
}

TEST_F(QuittingTest, AsksBeforeEditsAreLost)
{
    output("chmod a-w " + quoted(photos) + " " + quoted(photos / "apple.jpg"));
    start(photos, "Pictures");
    select("apple");
    press("alt+4");
    expectWindow("");
    press("Return");
    for (const char *end : {"ctrl+q", "ctrl+w"}) {
        expectBrowser();
        press(end);
        expectWindow("");
        press("Escape");
    }
    expectBrowser();
    output("chmod u+w " + quoted(photos) + " " + quoted(photos / "apple.jpg"));
    EXPECT_EQ(quit(), 0);
    EXPECT_THAT(attributesOf(photos / "apple.jpg"), HasSubstr("StarRating <real>4"));
}

// The order by date taken makes it read every file.
TEST_F(QuittingTest, EndsInTheMiddleOfAScan)
{
    const fs::path many = home / "Many";
    fs::create_directory(many);
    for (int number = 0; number < 20'000; ++number)
        fs::copy_file(photos / "apple.jpg", many / (std::to_string(number) + ".jpg"));
    const std::string before = namesIn(many);
    setSettings({{"SelectedSortType", 8}, {"StartWithLastFolders", false}});
    start(many, "Many");
    EXPECT_EQ(quit(), 0) << readFile(home / ".messages");
    start(many, "Many");
    kill(SIGKILL);
    wait();
    EXPECT_TRUE(namesIn(many) == before);
    expectCleanStart();
}

TEST_F(QuittingTest, AsksWhileFilesAreCopiedAndLeavesNoPartOfThem)
{
    start(photos, "Pictures");
    auto film = beginCopy(uintmax_t(16) << 30);
    press("ctrl+q");
    expectWindow("");
    press("Return"); // nothing is lost by a key too many
    expectWindow("Pictures");
    press("ctrl+q");
    expectWindow("");
    press("alt+p");
    expectNoWindow();
    film.reset();
    EXPECT_EQ(wait(), 0);
    EXPECT_EQ(namesIn(photos), names);
    EXPECT_EQ(namesIn(holiday), "film.mov\n");
    expectCleanStart();
}

TEST_F(QuittingTest, FinishesACopyAfterItsLastWindowHasClosed)
{
    start(photos, "Pictures");
    auto film = beginCopy(20 << 20);
    press("ctrl+w");
    expectNoWindow();
    film.reset();
    EXPECT_EQ(wait(), 0);
    EXPECT_EQ(checksumOf(photos / "Holiday/film.mov"), checksumOf(holiday / "film.mov"));
}

TEST_F(QuittingTest, StartsCleanAfterItWasKilledInACopy)
{
    start(photos, "Pictures");
    select("apple");
    press("ctrl+r");
    const auto film = beginCopy(20 << 20);
    expectFoldersOpened();
    kill(SIGKILL);
    wait();
    expectCleanStart();
    EXPECT_THAT(attributesOf(photos / "apple.jpg"), HasSubstr("Orientation"));
}

TEST_F(QuittingTest, AsksOnceAfterItWasKilledWhileItOpenedAFolder)
{
    // The program waits a moment for each.
    std::deque<HeldFile> held;
    for (int number = 100; number < 200; ++number) {
        fs::copy_file(photos / "apple.jpg", photos / (std::to_string(number) + ".jpg"));
        held.emplace_back(photos / (std::to_string(number) + ".jpg"));
    }
    start(photos, "Pictures");
    EXPECT_TRUE(comesTrue([&] { return held.front().isWaitedFor() && settings().contains("LastFolders"); }));
    kill(SIGKILL);
    wait();
    held.clear();
    for (int number = 100; number < 200; ++number)
        fs::remove(photos / (std::to_string(number) + ".jpg"));

    start("", "");
    press("Return");
    expectWindow("Pictures");
    expectFoldersOpened();
    kill(SIGKILL);
    wait();
    expectCleanStart();
}

TEST_F(QuittingTest, TellsOnceOfACrashAndLetsTheUserLeaveTheFolder)
{
    start(photos / "Trip", "Trip");
    EXPECT_TRUE(comesTrue([&] { return settings().contains("LastFolders"); }));
    crash();
    start("", "");
    press("Return");
    expectWindow("Trip");

    crash();
    start(photos / "apple.jpg", "");
    press("Return");
    expectWindow("apple.jpg");

    crash();
    start("", "");
    press("Escape");
    EXPECT_TRUE(comesTrue([&] { return settings()["LastFolders"].toList().isEmpty(); }));
    kill(SIGTERM);
    EXPECT_EQ(wait(), 0);
    expectCleanStart();
}
