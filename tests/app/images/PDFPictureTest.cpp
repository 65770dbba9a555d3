#include "PDFPicture.h"

#include "CpuRenderer.h"
#include "IVColorSpace.h"
#include "ProgramUpToImages.h"
#include "nestedGlyphs.h"
#include "support.h"

#include <future>

namespace {

class PDFPictureTest : public TestWithFolder, protected ProgramUpToImages {
protected:
    std::shared_ptr<IVImage> makeDocument(const std::string &name, int levels) const
    {
        writeFile(folder / name, nestedGlyphs(levels));
        return IVImage::imageWithPath(folder / name);
    }

    static QImage draw(const Picture &picture, const std::stop_token &stop = {})
    {
        return CpuRenderer().render(picture.renderImage(0, {}, 1), QRect(0, 0, 600, 400),
            *IVColorSpace::sRGB(), QImage::Format_RGB32, stop);
    }
};

TEST_F(PDFPictureTest, CountsAsDamagedWhenItTakesTooMuchWhileOthersAreDrawn)
{
    const auto endless = makeDocument("endless.pdf", 9);
    const auto sound = makeDocument("sound.pdf", 1);
    auto thumbnail = std::async([&] { return endless->load(QSize(100, 100)); });
    const auto picture = sound->load();
    ASSERT_TRUE(picture);
    const QImage page = draw(*picture);
    EXPECT_EQ(page.pixel(100, 100), qRgb(0, 0, 0));
    EXPECT_EQ(page.pixel(500, 100), qRgb(255, 255, 255));
    EXPECT_NE(endless->state(), IVImage::State::Failed);
    EXPECT_FALSE(thumbnail.get());
    EXPECT_EQ(endless->state(), IVImage::State::Failed);
}

TEST_F(PDFPictureTest, KeepsNobodyWaitingWhoGoesOn)
{
    const auto picture = makeDocument("endless.pdf", 9)->load();
    ASSERT_TRUE(picture);
    std::stop_source stop;
    auto page = std::async([&] { return draw(*picture, stop.get_token()); });
    EXPECT_EQ(page.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    stop.request_stop();
    EXPECT_TRUE(page.get().isNull()); // at its bounds, it would throw
}

} // namespace
