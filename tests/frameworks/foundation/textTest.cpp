/*
 * Checks that values fill their places without being searched for places themselves.
 */
#include "text.h"
#include "support.h"

TEST(Text, PutsValuesInTheirPlacesOnce)
{
    EXPECT_EQ(text("%2 of %1", {"%2", "a"}), "a of %2");
    EXPECT_EQ(text("100 % of %3", {"a"}), "100 % of %3");
}
