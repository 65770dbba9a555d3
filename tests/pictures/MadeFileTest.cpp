/*
 * Compares what each made file shows with what its reference command says it shows.
 */
#include "MadeFileTest.h"

TEST_P(MadeFileTest, showsTheSameElsewhere)
{
    auto image = loadBytes(s_folder->make(GetParam().command, "picture"));
    EXPECT_EQ(image->failure(), "");
    EXPECT_LE(difference(pixelsOf(*image), referencePixels(*s_folder, GetParam().reference)),
        GetParam().tolerance + 0.003);
}
