#include "ProgramTest.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

// At the screen's scales 1 and 2.
class OpenGLTest : public ProgramTest, public testing::WithParamInterface<int> {
protected:
    OpenGLTest()
        : ProgramTest(GetParam())
    {
        setenv("VOSK_SOFTWARE_OPENGL", "1", 1);
        output("convert -seed 1 -size 1500x900 plasma: \\( -size 1500x900 gradient: \\) -alpha off "
               "-compose CopyOpacity -composite -depth 8 "
            + quoted(photos / "glass.png"));
    }
    ~OpenGLTest() override
    {
        unsetenv("VOSK_SOFTWARE_OPENGL");
        unsetenv("QT_XCB_GL_INTEGRATION");
    }

    void open(bool wantsOpenGL)
    {
        setSettings({{"DefaultFullscreenScreen", true}, {"EnableOpenGL", wantsOpenGL}});
        start(quoted(photos / "glass.png"), "glass.png");
        movePointer(QPoint(640, 400) * GetParam());
    }
    void zoomTo400() const { press("ctrl+0 ctrl+equal ctrl+equal ctrl+equal ctrl+equal"); }

    // Once it shows something else than before, and stays so.
    QImage nextScreen(const QImage &before) const
    {
        QImage screen;
        int same = 0;
        EXPECT_TRUE(comesTrue([&] {
            same = std::exchange(screen, screenshot()) == screen ? same + 1 : 0;
            return same >= 5 && screen != before && screen.pixelColor(screen.rect().center()) != Qt::black;
        }));
        return screen;
    }
    void expectScreen(const QImage &wanted) const
    {
        const auto isNear = [](int a, int b) { return std::abs(a - b) <= 2; }; // blending rounds
        EXPECT_TRUE(comesTrue([&] {
            const QImage screen = screenshot();
            return std::equal(
                wanted.constBits(), wanted.constBits() + wanted.sizeInBytes(), screen.constBits(), isNear);
        }));
    }
};

} // namespace

TEST_P(OpenGLTest, ShowsWhatIsPaintedWithout)
{
    open(false);
    const QImage fitted = nextScreen({});
    zoomTo400();
    const QImage enlarged = nextScreen(fitted);
    quit();

    open(true);
    expectScreen(fitted);
    zoomTo400();
    expectScreen(enlarged);
    quit();

    setenv("QT_XCB_GL_INTEGRATION", "none", 1);
    open(true);
    expectScreen(fitted);
}

INSTANTIATE_TEST_SUITE_P(Scale, OpenGLTest, testing::Values(1, 2));
