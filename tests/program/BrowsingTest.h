#pragma once

#include "ProgramTest.h"

// A folder with two photos and a folder in it, and what other people's tools say of them.
class BrowsingTest : public ProgramTest {
protected:
    explicit BrowsingTest(int scale = 1, QSize points = {1280, 800})
        : ProgramTest(scale, points)
    {
        makePhoto("apple.jpg");
        makePhoto("pear.jpg", "gold");
        std::filesystem::create_directory(photos / "Trip");
    }

    void select(const std::string &name) const
    {
        type(name);
        expectWindow("Pictures - (" + name + ".jpg)");
    }

    // Around the middle of the photo in the viewer.
    void dragCropFrame() const
    {
        const QPoint middle = windowRect().center();
        ASSERT_TRUE(comesTrue([&] { return screenshot().pixelColor(middle + QPoint(90, 0)).red() > 200; }));
        press("ctrl+k");
        drag(middle - QPoint(40, 30), middle + QPoint(40, 30));
        EXPECT_TRUE(comesTrue([&] { return screenshot().pixelColor(middle + QPoint(90, 0)).red() < 100; }));
    }

    // Whatever is selected in it, and whoever started it.
    static void expectBrowser()
    {
        const std::string title = "(xdotool getactivewindow getwindowname || true)";
        EXPECT_TRUE(comesTrue([&] { return output(title).starts_with("Pictures"); })) << output(title);
    }

    // Hidden ones as well.
    static std::string namesIn(const std::filesystem::path &folder)
    {
        return output("ls -A " + quoted(folder));
    }

    void expectNames(const std::string &expected) const
    {
        EXPECT_TRUE(comesTrue([&] { return namesIn(photos) == expected; })) << namesIn(photos);
    }

    static std::string checksumOf(const std::filesystem::path &file)
    {
        return output("sha256sum <" + quoted(file));
    }

    // As the user's shell would start it once more. Answers what it prints.
    std::string startAgain(const std::string &arguments) const
    {
        return output(
            "ASAN_OPTIONS=detect_leaks=0 QT_QPA_PLATFORM=xcb timeout 60 " + program + " " + arguments);
    }

    void putOnClipboard(const std::string &text, const std::string &type) const
    {
        const std::string xclip = "xclip -selection clipboard -t " + type;
        output("(printf %s " + quoted(text) + " | " + xclip + " >/dev/null 2>&1)");
        EXPECT_TRUE(comesTrue([&] { return output("(" + xclip + " -o || true)") == text; }));
    }

    // The values of all attributes, each as an XML property list on a line. A flag that was taken away
    // stays as "NO", and is left out.
    static std::string attributesOf(const std::filesystem::path &file)
    {
        return output("f=" + quoted(file) + R"(
            for name in $(getfattr --absolute-names -m '^user' "$f" | grep ^user | sort); do
                printf '%s ' "$name"
                getfattr --absolute-names --only-values -n "$name" "$f" 2>/dev/null | plistutil -f xml 2>/dev/null |
                    sed '/xml\|plist/d' | tr -d '\n\t'
                echo
            done | sed '/FlagTag <string>NO/d')");
    }
};
