#include "PDFPicture.h"

#include "CpuRenderer.h"
#include "IVColorSpace.h"
#include "ProgramUpToImages.h"
#include "support.h"

#include <future>

namespace {

class PDFPictureTest : public TestWithFolder, protected ProgramUpToImages {
protected:
    // Its forms draw each other, ten times each.
    std::shared_ptr<IVImage> makeDocument(const std::string &name, int levels) const
    {
        const auto object = [](int number, const std::string &content) {
            return std::to_string(number) + " 0 obj <<" + content + " endobj\n";
        };
        const auto stream = [](const std::string &text) {
            return "/Length " + std::to_string(text.size()) + ">> stream\n" + text + "\nendstream";
        };
        std::string text = "%PDF-1.4\n" + object(1, "/Type/Catalog/Pages 2 0 R>>")
            + object(2, "/Type/Pages/Kids[3 0 R]/Count 1>>")
            + object(3,
                "/Type/Page/Parent 2 0 R/MediaBox[0 0 600 400]/Contents 4 0 R"
                "/Resources<</XObject<</F 5 0 R>>>>>>")
            + object(4, stream("/F Do"));
        for (int form = 5; form < 5 + levels; ++form) {
            std::string calls;
            for (int i = 0; i < 10; ++i)
                calls += "/F Do ";
            text += object(form,
                "/Type/XObject/Subtype/Form/BBox[0 0 600 400]/Resources<</XObject<</F "
                    + std::to_string(form + 1) + " 0 R>>>>" + stream(calls));
        }
        text += object(
            5 + levels, "/Type/XObject/Subtype/Form/BBox[0 0 600 400]" + stream("0 0 300 400 re f"));
        writeFile(folder / name, text + "trailer <</Root 1 0 R>>\n");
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
