#include "BrowsingTest.h"

namespace fs = std::filesystem;

namespace {

// An inspector beside pictures whose disk is slow.
class TypingTest : public BrowsingTest {
protected:
    TypingTest() { setenv("VOSK_METADATA_DELAY", "300", 1); }
    ~TypingTest() override { unsetenv("VOSK_METADATA_DELAY"); }

    // Places in the window that has the keys.
    QPoint previousButton() const { return windowRect().topLeft() + QPoint(22, 38); }
    QPoint nextButton() const { return windowRect().topLeft() + QPoint(52, 38); }
    QPoint adjustmentsTab() const { return windowRect().topRight() + QPoint(-156, 69); }
    QPoint comment() const { return windowRect().topRight() + QPoint(-80, 449); }
    QPoint exposure() const { return windowRect().topRight() + QPoint(-35, 437); }

    bool isField(QPoint place) const { return screenshot().pixel(place) == qRgb(33, 33, 33); }

    // The kind of picture stands there; before that is known, fields take no words.
    bool isDescribed() const
    {
        const QRect place(windowRect().topRight() + QPoint(-170, 150), QSize(80, 12));
        const QImage kind = screenshot().copy(place);
        QImage blank = kind;
        blank.fill(kind.pixelColor(0, 0));
        return kind != blank;
    }

    void openInspector() const
    {
        press("ctrl+alt+i");
        ASSERT_TRUE(comesTrue([&] { return isField(comment()) && isDescribed(); }));
    }

    // Long enough for the picture to go meanwhile.
    void typeAbout(const fs::path &picture) const
    {
        const pid_t other = run("sleep 0.3; rm " + quoted(picture));
        std::string words;
        while (words.size() < 150)
            words += "pear ";
        type(words);
        end(other);
        EXPECT_FALSE(fs::exists(picture));
    }
};

// Nine pictures, the fifth of which goes while it is described.
class CaptionsTest : public TypingTest {
protected:
    CaptionsTest()
    {
        for (int number = 1; number <= count; ++number)
            makePhoto("Trip/" + nameOf(number));
    }

    static std::string nameOf(int number) { return std::to_string(number) + ".jpg"; }
    static std::string wordsFor(int number) { return "Day " + std::to_string(number) + " at sea"; }

    void describeAll(const std::string &window, const std::function<void()> &next) const
    {
        const auto expectPicture = [&](int number) {
            expectWindow(window + nameOf(number) + (window.empty() ? "" : ")"));
        };
        click(comment());
        for (int number = 1; number <= count; ++number) {
            expectPicture(number);
            if (number == gone) {
                typeAbout(trip / nameOf(number));
                expectPicture(number + 1);
                click(comment());
                continue;
            }
            type(wordsFor(number));
            if (number < count)
                next();
        }
    }

    // The comments, and the exposures where there are some.
    void expectStored(const std::function<std::string(int)> &expected) const
    {
        for (int number = 1; number <= count; ++number) {
            if (number == gone)
                continue;
            const std::string stored = output("getfattr --absolute-names --only-values -m ^user -d "
                + quoted(trip / nameOf(number)) + " | tr -d '\\n\\t'"
                + " | grep -aoE '(UserComment</key><string>|exp</key><real>)[^<]*' | sed 's/.*>//'");
            EXPECT_EQ(stored, expected(number));
        }
    }

    static constexpr int count = 9;
    static constexpr int gone = 5;
    const fs::path trip = photos / "Trip";
};

} // namespace

TEST_F(CaptionsTest, WordsAndNumbersReachTheirPicturesInTheViewer)
{
    start(trip / "1.jpg", "1.jpg");
    openInspector();
    describeAll("", [this] { click(nextButton()); });
    expectWindow("9.jpg");

    click(adjustmentsTab());
    ASSERT_TRUE(comesTrue([&] { return isField(exposure()); }));
    click(exposure());
    press("ctrl+a");
    for (int number = count; number > 0; --number) {
        if (number == gone)
            continue;
        type("0." + std::to_string(number));
        click(previousButton());
    }
    expectWindow("1.jpg");
    EXPECT_EQ(quit(), 0);
    expectStored([](int number) { return "0." + std::to_string(number) + '\n' + wordsFor(number) + '\n'; });
}

TEST_F(CaptionsTest, WordsReachTheirPicturesInTheBrowser)
{
    start(trip, "Trip");
    type("1");
    expectWindow("Trip - (1.jpg)");
    openInspector();
    describeAll("Trip - (", [this] { press("alt+g n"); });
    expectWindow("Trip - (9.jpg)");
    EXPECT_EQ(quit(), 0);
    expectStored([](int number) { return wordsFor(number) + '\n'; });
}

TEST_F(TypingTest, WordsForTheLastPictureOfAViewerDoNothingInTheBrowserBehind)
{
    makePhoto("Trip/only.jpg");
    setSettings({{"SyncBrowserViewerWindow", false}});
    start(photos, "Pictures");
    startAgain(quoted(photos / "Trip/only.jpg"));
    expectWindow("only.jpg");
    openInspector();
    click(comment());
    typeAbout(photos / "Trip/only.jpg");
    expectWindow("Pictures");
    click(windowRect().center()); // what is typed now is meant for the browser
    select("apple");
}

TEST_F(TypingTest, QuittingAsksBeforeWordsAreLost)
{
    output("chmod a-w " + quoted(photos) + ' ' + quoted(photos / "apple.jpg"));
    start(photos, "Pictures");
    select("apple");
    openInspector();
    click(comment());
    type("Sea");
    press("ctrl+q");
    expectWindow("");
    press("Escape");
    expectBrowser();
    output("chmod u+w " + quoted(photos) + ' ' + quoted(photos / "apple.jpg"));
    EXPECT_EQ(quit(), 0);
    EXPECT_THAT(output("getfattr --absolute-names --only-values -m ^user -d " + quoted(photos / "apple.jpg")),
        testing::HasSubstr("<string>Sea<"));
}

// After each command that takes away what has the keys, they belong to the pictures.
TEST_F(TypingTest, ThePicturesGetTheKeysOfWhatGoes)
{
    start(photos, "Pictures");
    select("apple");
    openInspector();
    const QPoint middle = windowRect().center();
    const QPoint sidebar = windowRect().bottomLeft() + QPoint(50, -80);
    const QPoint pane(middle.x(), windowRect().bottom() - 100);
    const struct {
        const char *before;
        QPoint focus;
        const char *command;
    } steps[] = {
        {"", comment(), "ctrl+alt+i"},
        {"", sidebar, "ctrl+alt+s"},
        {"ctrl+alt+v", pane, "ctrl+alt+v"},
        {"ctrl+alt+m", pane, "ctrl+alt+m"},
        {"ctrl+alt+v", pane, "ctrl+alt+m"},
        {"", pane, "ctrl+3"},
        {"", middle, "ctrl+2"},
        {"", pane, "ctrl+4"},
        {"", pane, "ctrl+1"},
    };
    bool isLast = false;
    for (const auto &[before, focus, command] : steps) {
        if (*before)
            press(before);
        click(focus);
        press(command);
        isLast = !isLast;
        press(isLast ? "End" : "Home");
        expectWindow(isLast ? "Pictures - (pear.jpg)" : "Pictures - (apple.jpg)");
    }
}
