#include "FrameContainer.h"
#include "support.h"

#include <algorithm>
#include <string>
#include <vector>

using namespace KXImageIO;

namespace {

using Rows = std::vector<std::string>;

Rows transposed(const Rows &rows)
{
    Rows result(rows.front().size());
    for (size_t x = 0; x < result.size(); ++x) {
        for (const std::string &row : rows)
            result[x] += row[x];
    }
    return result;
}

Rows upsideDown(Rows rows)
{
    std::reverse(rows.begin(), rows.end());
    return rows;
}

Rows mirrored(Rows rows)
{
    for (std::string &row : rows)
        std::reverse(row.begin(), row.end());
    return rows;
}

// How EXIF wants a stored picture to be shown.
Rows shown(Orientation orientation)
{
    const Rows stored = {"abc", "def"};
    switch (orientation) {
    case 1:
        return stored;
    case 2:
        return mirrored(stored);
    case 3:
        return mirrored(upsideDown(stored));
    case 4:
        return upsideDown(stored);
    case 5:
        return transposed(stored);
    case 6:
        return mirrored(transposed(stored));
    case 7:
        return mirrored(upsideDown(transposed(stored)));
    default:
        return upsideDown(transposed(stored));
    }
}

TEST(FrameContainerTest, turnsWhatIsSeen)
{
    for (Orientation o = 1; o <= 8; ++o) {
        EXPECT_EQ(shown(FrameContainer::getFlipVertical(o)), upsideDown(shown(o))) << o;
        EXPECT_EQ(shown(FrameContainer::getFlipHorizontal(o)), mirrored(shown(o))) << o;
        EXPECT_EQ(shown(FrameContainer::getRotateRight(o)), mirrored(transposed(shown(o)))) << o;
        EXPECT_EQ(shown(FrameContainer::getRotateLeft(o)), upsideDown(transposed(shown(o)))) << o;
    }
}

TEST(FrameContainerTest, readsTheOrientation)
{
    Metadata metadata;
    EXPECT_EQ(FrameContainer::orientationForMetadata(metadata), 0);
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 6));
    EXPECT_EQ(FrameContainer::orientationForMetadata(metadata), 6);
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 9));
    EXPECT_EQ(FrameContainer::orientationForMetadata(metadata), 1);
}

} // namespace
