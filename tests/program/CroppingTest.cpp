#include "BrowsingTest.h"

namespace {

class CroppingTest : public BrowsingTest {
protected:
    void frame() const
    {
        const QPoint middle = windowRect().center();
        ASSERT_TRUE(comesTrue([&] { return screenshot().pixelColor(middle + QPoint(90, 0)).red() > 200; }));
        press("ctrl+k");
        drag(middle - QPoint(40, 30), middle + QPoint(40, 30));
        EXPECT_TRUE(comesTrue([&] { return screenshot().pixelColor(middle + QPoint(90, 0)).red() < 100; }));
    }
};

} // namespace

TEST_F(CroppingTest, OnlyReturnWritesTheCrop)
{
    start(photos / "apple.jpg", "apple.jpg");
    frame();
    press("Escape");
    frame();
    press("Right");
    expectWindow("pear.jpg");
    frame();
    EXPECT_EQ(attributesOf(photos / "pear.jpg"), "");
    press("Return");
    EXPECT_TRUE(comesTrue(
        [&] { return attributesOf(photos / "pear.jpg").find("<key>w</key>") != std::string::npos; }));
    expectWindow("pear.jpg");
    EXPECT_EQ(attributesOf(photos / "apple.jpg"), "");
}
