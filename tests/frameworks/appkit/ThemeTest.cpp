#include "theme.h"
#include "ThemeStyle.h"
#include "icon.h"
#include "support.h"

#include <QScrollBar>
#include <QTest>
#include <QToolButton>

TEST(Theme, DrawsIconsInTheTextColourOfThePaletteAround)
{
    ThemeStyle style;
    QToolButton button;
    button.setStyle(&style);
    button.setIcon(icon("play"));
    button.setIconSize({24, 24});
    button.resize(40, 40);
    // The middle of the triangle.
    const auto drawn = [&] { return button.grab().toImage().pixelColor(20, 20).lightness(); };
    button.setPalette(lightPalette());
    EXPECT_LT(drawn(), 100);
    button.setPalette(darkPalette());
    EXPECT_GT(drawn(), 150);
    EXPECT_TRUE(appearanceIsDark(darkPalette()));
    EXPECT_FALSE(appearanceIsDark(lightPalette()));
}

TEST(Theme, ScrollBarsReachBothEnds)
{
    ThemeStyle style;
    QScrollBar bar(Qt::Vertical);
    bar.setStyle(&style);
    bar.resize(12, 300);
    bar.setRange(0, 2'000'000'000);
    bar.setPageStep(1'000'000'000);
    bar.show();
    for (const auto &[from, to, value] : {std::tuple(10, 290, bar.maximum()), {290, 10, 0}}) {
        QTest::mousePress(&bar, Qt::LeftButton, {}, {6, from});
        QTest::mouseMove(&bar, {6, to});
        QTest::mouseRelease(&bar, Qt::LeftButton, {}, {6, to});
        EXPECT_EQ(bar.value(), value);
    }
}
