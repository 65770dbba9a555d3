#include "Workspace.h"

#include "support.h"

#include <QGuiApplication>

namespace fs = std::filesystem;

TEST(Workspace, OpensFilesTogetherInAnApplication)
{
    const TempFolder folder;
    const fs::path script = folder / "script";
    writeFile(script,
        "#!/bin/sh\nprintf '%s\\n' \"$@\" $QT_WAYLAND_DECORATION > \"$0.new\"; mv \"$0.new\" \"$0.out\"\n");
    fs::permissions(script, fs::perms::owner_all);
    const fs::path applications = fs::path(getenv("XDG_DATA_HOME")) / "applications";
    fs::create_directories(applications);
    const fs::path application = applications / "viewer.desktop";
    writeFile(application,
        "[Desktop Entry]\nType=Application\nName=Some Viewer\nMimeType=image/x-portable-pixmap;\nExec="
            + script.string() + " %F\n");

    const Workspace::Paths files{folder / "a b.ppm", folder / "$(c)%20;\xe4.ppm"};
    for (const fs::path &file : files)
        writeFile(file, "P6 1 1 255 abc");
    writeFile(applications / "mimeinfo.cache", "[MIME Cache]\nimage/x-portable-pixmap=viewer.desktop;\n");
    QStringList names;
    for (const Workspace::Application &found : Workspace::applicationsFor(files.front()))
        names.append(found.name);
    EXPECT_TRUE(names.contains("Some Viewer"));
    EXPECT_EQ(Workspace::applicationAt(application).name, "Some Viewer");

    qputenv("QT_WAYLAND_DECORATION", "ours");
    Workspace::open(files, application);
    const fs::path result = folder / "script.out";
    EXPECT_TRUE(waitFor([&] { return fs::exists(result); }));
    EXPECT_EQ(readFile(result), files[0].string() + '\n' + files[1].string() + '\n');
    EXPECT_THROW(Workspace::open(files, applications / "missing.desktop"), std::runtime_error);
}

// As on a desktop without a file manager that selects files for others.
TEST(Workspace, RevealsFilesInAnotherProgramThanThisOne)
{
    const TempFolder folder;
    const SessionBus bus;
    QGuiApplication::setDesktopFileName("self");
    const fs::path applications = fs::path(getenv("XDG_DATA_HOME")) / "applications";
    fs::create_directories(applications);
    for (const std::string name : {"self", "other"}) {
        const fs::path script = folder / name;
        writeFile(script, "#!/bin/sh\necho \"$1\" > \"$0.new\"; mv \"$0.new\" \"$0.out\"\n");
        fs::permissions(script, fs::perms::owner_all);
        writeFile(applications / (name + ".desktop"),
            "[Desktop Entry]\nType=Application\nName=" + name + "\nExec=" + script.string() + " %f\n");
    }
    writeFile(applications / "mimeinfo.cache", "[MIME Cache]\ninode/directory=self.desktop;other.desktop;\n");

    Workspace::reveal({folder / "a.jpg"});
    EXPECT_TRUE(waitFor([&] { return fs::exists(folder / "other.out") || fs::exists(folder / "self.out"); }));
    EXPECT_EQ(readFile(folder / "other.out"), folder.path().string() + '\n');
}

TEST(Workspace, SharesTheRecentFilesWithOtherPrograms)
{
    const TempFolder folder;
    const fs::path list = fs::path(getenv("XDG_DATA_HOME")) / "recently-used.xbel";
    for (const char *name : {"a b.ppm", "\xe4.ppm"}) {
        writeFile(folder / name, "P6 1 1 255 abc");
        Workspace::addToRecentFiles(folder / name);
    }
    const std::string recent = readFile(list);
    EXPECT_NE(recent.find("/a%20b.ppm\""), std::string::npos);
    EXPECT_NE(recent.find("/%E4.ppm\""), std::string::npos);
    EXPECT_NE(recent.find("image/x-portable-pixmap"), std::string::npos);

    // What only this program has opened goes in time.
    std::string text = recent.substr(0, recent.find("  <bookmark "));
    for (int i = 0; i < 500; ++i) {
        text += "<bookmark href=\"file:///" + std::to_string(i) + ".ppm\" added=\"2020-01-01T00:00:00Z\" "
            + "modified=\"2020-01-01T00:00:00Z\" visited=\"2020-01-01T00:00:00Z\"><info><metadata "
            + "owner=\"http://freedesktop.org\"><bookmark:applications><bookmark:application name=\""
            + (i == 7 ? "Other" : "Vosk") + "\" exec=\"x\" modified=\"2020-01-01T00:00:00Z\" count=\"1\"/>"
            + "</bookmark:applications></metadata></info></bookmark>\n";
    }
    writeFile(list, text + "</xbel>");
    Workspace::addToRecentFiles(folder / "a b.ppm");
    EXPECT_EQ(output("grep -c '<bookmark ' " + quoted(list)), "301\n");
    EXPECT_EQ(output("grep -c -e /7.ppm -e /a%20b.ppm " + quoted(list)), "2\n");

    writeFile(list, "damaged");
    Workspace::addToRecentFiles(folder / "a b.ppm");
    EXPECT_EQ(readFile(list), "damaged");
    fs::remove(list);
}
