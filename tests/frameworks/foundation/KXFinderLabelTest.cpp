#include "KXFinderLabel.h"

#include "support.h"

#include <QImage>
#include <QPainter>

using Tags = QList<KXColorTag>;
using enum KXFinderLabel::Operation;

TEST(KXFinderLabel, isAddedAndRemovedByItsNameAndColor)
{
    const struct {
        Tags before;
        int label;
        KXFinderLabel::Operation operation;
        Tags after;
    } cases[] = {
        {{}, 6, Toggle, {{"Red", 6}}},
        {{{"Red", 6}, {"Work", 6}}, 6, Toggle, {{"Work", 6}}},
        {{{"red", 2}, {"Work"}}, 6, Toggle, {{"Red", 6}, {"Work"}}},
        {{{"RED", 6}}, 6, Add, {{"Red", 6}}},
        {{{"Work", 6}}, 6, Remove, {{"Work", 6}}},
        {{{"Gray", 1}, {"Work", 3}, {"orange", 7}, {"Blue"}}, 0, Toggle, {{"Work", 3}, {"Blue"}}},
    };
    for (const auto &[before, label, operation, after] : cases)
        EXPECT_EQ(KXFinderLabel::changeColorTag(before, label, operation), after);
}

TEST(KXFinderLabel, standsInOneBarWithDots)
{
    QImage image(60, 12, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    KXFinderLabel::drawColorTags(painter, {{"Red", 6}, {"Green", 2}, {"Blue", 4}}, image.rect(), false);
    const QColor lowest[] = {image.pixelColor(41, 11), image.pixelColor(42, 11), image.pixelColor(59, 11)};
    EXPECT_GT(lowest[0].blue(), 250); // the last tag
    EXPECT_GT(lowest[1].green(), 220); // the second covers the first
    EXPECT_EQ(lowest[1], image.pixelColor(53, 11));
    EXPECT_EQ(lowest[2].red(), 255);
}
