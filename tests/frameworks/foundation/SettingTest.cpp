#include "Setting.h"
#include "PropertyList.h"
#include "support.h"

namespace {

QVariantMap saved(const std::filesystem::path &file)
{
    return PropertyList::load(file).toMap();
}

} // namespace

TEST(Setting, HoldsItsDefaultUntilSetAndTellsOfChanges)
{
    Settings settings("");
    Setting<bool> loop("Loop", true, settings);
    Setting<int> zoom("Zoom", 2, settings);
    Setting<QColor> color("Color", Qt::red, settings);
    int news = 0;
    QObject::connect(&loop, &SettingBase::changed, &loop, [&] { ++news; });

    EXPECT_TRUE(loop());
    loop.set(false);
    loop.set(false);
    zoom.set(5);
    EXPECT_FALSE(loop());
    EXPECT_EQ(news, 1);
    loop.reset();
    EXPECT_TRUE(loop());
    EXPECT_EQ(news, 2);

    color.set(QColor(227, 1, 2, 3));
    EXPECT_EQ(color(), QColor(227, 1, 2, 3));
    settings.setValues({{"Loop", 0LL}, {"Zoom", "many"}, {"Color", 1.5}});
    EXPECT_FALSE(loop()); // numbers answer for each other
    EXPECT_EQ(zoom(), 2); // other kinds don't
    EXPECT_EQ(color(), QColor(Qt::red));
    settings.set("Zoom", std::numeric_limits<double>::quiet_NaN());
    EXPECT_EQ(zoom(), 2);
}

TEST(Setting, ReachesTheFileByItselfAndNothingElseDoes)
{
    TempFolder folder;
    const auto file = folder / "new/settings.plist";
    Settings settings(file);
    Setting<bool> loop("Loop", false, settings);
    Setting<double> quality("Quality", 0.8, settings);
    loop.set(true);
    EXPECT_TRUE(waitFor([&] { return saved(file) == QVariantMap{{"Loop", true}}; }));
    EXPECT_EQ(saved(file)["Loop"].typeId(), QMetaType::Bool);

    std::filesystem::rename(file, folder / "kept");
    std::filesystem::create_symlink(folder / "kept", file);
    loop.set(false);
    EXPECT_TRUE(waitFor([&] { return saved(folder / "kept").value("Loop") == false; }));
    EXPECT_TRUE(std::filesystem::is_symlink(file));
}

TEST(Setting, LosesNothingToAnotherProcess)
{
    TempFolder folder;
    const auto file = folder / "settings.plist";
    {
        Settings ours(file);
        Settings theirs(file);
        Setting<int> a("a", 0, ours);
        Setting<int> b("b", 0, theirs);
        int news = 0;
        QObject::connect(&a, &SettingBase::changed, &a, [&] { ++news; });
        a.set(1);
        b.set(2);
        EXPECT_TRUE(waitFor([&] { return saved(file).size() == 2; }));
        theirs.set("a", 3);
        ours.set("c", 4);
        EXPECT_TRUE(waitFor([&] { return saved(file).size() == 3 && saved(file)["a"] == 3; }));
        ours.set("d", 5);
        EXPECT_TRUE(waitFor([&] { return news == 2; }));
        EXPECT_EQ(a(), 3);
        ours.set("last", 6); // written when the object ends
    }
    EXPECT_EQ(saved(file), (QVariantMap{{"a", 3}, {"b", 2}, {"c", 4}, {"d", 5}, {"last", 6}}));
}

TEST(Setting, TellsWhenNothingCanBeWrittenAndTriesAgain)
{
    TempFolder folder;
    writeFile(folder / "file", "");
    Settings settings(folder / "file/settings.plist");
    QString reason;
    QObject::connect(&settings, &Settings::saveFailed, &settings, [&](const QString &why) { reason = why; });
    settings.set("a", 1);
    EXPECT_TRUE(waitFor([&] { return !reason.isEmpty(); }));
    std::filesystem::remove(folder / "file");
    settings.set("b", 2);
    EXPECT_TRUE(waitFor([&] { return saved(folder / "file/settings.plist").size() == 2; }));
}
