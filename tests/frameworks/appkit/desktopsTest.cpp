#include "desktops.h"
#include "support.h"

TEST(desktops, XfceTellsItsFontAndTheScaleOfItsWindows)
{
    const std::filesystem::path folder =
        std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "xfce4/xfconf/xfce-perchannel-xml";
    std::filesystem::create_directories(folder);
    writeFile(folder / "xsettings.xml",
        R"(<channel name="xsettings" version="1.0"><property name="Gdk" type="empty">
        <property name="WindowScalingFactor" type="int" value="2"/></property><property name="Gtk" type="empty">
        <property name="MonospaceFontName" type="string" value="Monospace 9"/>
        <property name="FontName" type="string" value="Sans 14"/></property></channel>)");
    EXPECT_FALSE(desktops::takeXfcesScale());
    EXPECT_EQ(desktops::xfcesFont(), "");
    qputenv("XDG_CURRENT_DESKTOP", "XFCE");
    EXPECT_EQ(desktops::xfcesFont(), "Sans 14");
    EXPECT_TRUE(desktops::takeXfcesScale());
    EXPECT_EQ(qgetenv("QT_SCALE_FACTOR"), "2");
    EXPECT_FALSE(desktops::takeXfcesScale()); // a user's own choice stays
    qunsetenv("QT_SCALE_FACTOR");
    qunsetenv("XDG_CURRENT_DESKTOP");
}
