#include "Program.h"
#include "imageEdits.h"
#include "support.h"
#include "systemImages.h"

// Nothing of such a change is kept, so nobody could save it later.
TEST(UnsavedEdits, AreAskedAboutWhenASilentDiskHasRefusedThem)
{
    installSystemImages();
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    output("convert rose: " + quoted(card / "a.png"));
    Program program;
    const auto image = IVImage::imageWithPath(card / "a.png");
    EXPECT_TRUE(program.mayDropUnsavedEdits());

    card.setSilent(true);
    imageEdits::setRating({image}, 4);
    const NextAlert question("Cancel");
    EXPECT_FALSE(program.mayDropUnsavedEdits());
    card.setSilent(false);
    EXPECT_THAT(question.text().toStdString(), testing::HasSubstr("a.png"));
}
