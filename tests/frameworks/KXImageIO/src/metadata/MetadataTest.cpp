#include "support.h"

#include "ExifKey.h"
#include "Metadata.h"

using namespace KXImageIO;

TEST(Metadata, holdsWhatIsAdded)
{
    Metadata metadata;
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 6));
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 3));
    ASSERT_TRUE(metadata.getTag(ExifKey("Exif.Image.Orientation")));
    EXPECT_EQ(metadata.getTag(ExifKey("Exif.Image.Orientation"))->valueText(), "Rotate 180");
    EXPECT_EQ(metadata.tags(Metadata::Image).size(), 1u);
}
