#include "ThumbnailCell.h"
#include "BrowserPrefs.h"
#include "support.h"

namespace {

ThumbnailCell cellWith(ThumbnailCell::Options options)
{
    ThumbnailCell cell;
    QFont font;
    font.setPixelSize(11);
    cell.setFont(font);
    cell.setOptions(options);
    return cell;
}

} // namespace

TEST(ThumbnailCell, PlacesPictureAndText)
{
    const QRect frame(100, 50, 200, 200);
    const ThumbnailCell bare = cellWith({});
    EXPECT_EQ(bare.imageFrame(frame, {1000, 500}), QRect(102, 52 + 49, 196, 98));
    EXPECT_EQ(bare.imageFrame(frame, {50, 30}), QRect(175, 135, 50, 30)); // never enlarged
    EXPECT_EQ(bare.imageFrame(frame, {}), QRect(107, 81, 186, 137)); // 4:3
    EXPECT_EQ(cellWith(ThumbnailCell::Shadow).imageSpace(frame), QRect(107, 57, 186, 186));

    const ThumbnailCell labelled = cellWith(ThumbnailCell::Name | ThumbnailCell::Keywords);
    const QRect space = labelled.imageSpace(frame);
    EXPECT_EQ(space.height(), 196 - 2 * 21);
    EXPECT_EQ(labelled.textFrame(frame, space), QRect(110, space.bottom() + 9, 180, 30));
}

TEST(ThumbnailCell, HidesExtensions)
{
    Settings settings("");
    BrowserPrefs prefs;
    EXPECT_EQ(ThumbnailCell::displayName("photo.jpg"), "photo.jpg");
    prefs.showFileExtension.set(false);
    EXPECT_EQ(ThumbnailCell::displayName("photo.jpg"), "photo");
    EXPECT_EQ(ThumbnailCell::displayName(".hidden"), ".hidden");
}
