#include "BrowsingTest.h"

using CroppingTest = BrowsingTest;

TEST_F(CroppingTest, OnlyReturnWritesTheCrop)
{
    start(photos / "apple.jpg", "apple.jpg");
    dragCropFrame();
    press("Escape");
    dragCropFrame();
    press("Right");
    expectWindow("pear.jpg");
    dragCropFrame();
    EXPECT_EQ(attributesOf(photos / "pear.jpg"), "");
    press("Return");
    EXPECT_TRUE(comesTrue(
        [&] { return attributesOf(photos / "pear.jpg").find("<key>w</key>") != std::string::npos; }));
    expectWindow("pear.jpg");
    EXPECT_EQ(attributesOf(photos / "apple.jpg"), "");
}
