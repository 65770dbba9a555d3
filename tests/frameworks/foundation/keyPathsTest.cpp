/*
 * Checks how values nested in maps and lists are written, read and removed by paths.
 */
#include "keyPaths.h"
#include "Settings.h"
#include "support.h"

TEST(keyPaths, ReachIntoMapsAndLists)
{
    Settings settings{""};
    // Empty brackets append, and so does an index equal to the length, as 1 is next. Index 3 in a
    // list of two changes nothing.
    setValueAtKeyPath(settings, "windows[].title", "first");
    setValueAtKeyPath(settings, "windows[1].frame.x", 7);
    setValueAtKeyPath(settings, "windows[3].title", "beyond the end");
    setValueAtKeyPath(settings, "windows[99999999999]", "far beyond");
    setValueAtKeyPath(settings, "absent.key", {});
    const QVariantList windows{
        QVariantMap{{"title", "first"}}, QVariantMap{{"frame", QVariantMap{{"x", 7}}}}};
    EXPECT_EQ(settings.values(), QVariantMap({{"windows", windows}}));
    EXPECT_EQ(valueAtKeyPath(settings, "windows[0].title"), "first");
    EXPECT_FALSE(valueAtKeyPath(settings, "windows[2].title").isValid());

    // An empty value removes the item, so the window with the frame moves from 1 to 0.
    setValueAtKeyPath(settings, "windows[0]", {});
    EXPECT_EQ(valueAtKeyPath(settings, "windows[0].frame.x"), 7);
    setValueAtKeyPath(settings, "windows", {});
    EXPECT_TRUE(settings.values().isEmpty());
}
