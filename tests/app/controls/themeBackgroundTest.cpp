#include "themeBackground.h"

#include "support.h"

#include <QImage>

TEST(themeBackground, CoversWhatWasPaintedBeforeWhereItIsTransparent)
{
    const TempFolder folder;
    const QString pattern = QString::fromStdString(folder / "pattern.png");
    QImage clear(2, 1, QImage::Format_ARGB32);
    clear.setPixelColor(0, 0, Qt::transparent);
    clear.setPixelColor(1, 0, Qt::green);
    ASSERT_TRUE(clear.save(pattern));

    const QColor halfRed(255, 0, 0, 128);
    EXPECT_EQ(themeBackground(halfRed, {}).color(), QColor(Qt::red));
    const QImage tile = themeBackground(halfRed, pattern).textureImage();
    EXPECT_EQ(tile.pixelColor(0, 0), QColor(Qt::red));
    EXPECT_EQ(tile.pixelColor(1, 0), QColor(Qt::green));
}
