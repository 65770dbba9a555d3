#include "Frame.h"
#include "ImageGroup.h"
#include "MetadataGroup.h"
#include "pictures.h"

#include <thread>

using namespace KXImageIO;

namespace {

TEST(ImageTest, tellsWhatIsNoPicture)
{
    struct File {
        std::string bytes;
        const char *type;
    };
    const File files[] = {
        {"", ""},
        {"B", ""},
        {"some text, long enough to be looked at by every format", ""},
        {"RIFF1234AVI LIST", "public.avi"},
        {"SQLite format 3\0 and more", "public.sqlite"},
        {std::string("\0\0\0\x18", 4) + "ftyp3gp4", "public.mpeg-4"},
        {"<?xml version=\"1.0\"?><plist></plist>", "public.xml"},
    };
    for (const File &file : files) {
        const auto image = loadBytes(file.bytes);
        EXPECT_EQ(image->state(), Image::State::Failed) << file.bytes;
        EXPECT_EQ(image->getImageUTI(), file.type);
        EXPECT_NE(image->failure(), "");
    }
}

TEST(ImageTest, followsItsFile)
{
    const PictureFolder folder;
    folder.make("convert photo.png a.jpg", "a.jpg");
    const auto image = std::make_shared<Image>(folder / "gone.jpg");
    EXPECT_FALSE(image->reload());
    EXPECT_EQ(image->state(), Image::State::Failed);

    image->renamedTo(folder / "a.jpg");
    EXPECT_TRUE(image->reload());
    EXPECT_EQ(image->getImageUTI(), "public.jpeg");

    // Another program puts another format in its place, and a sidecar beside it.
    folder.make("convert few.png png:a.jpg", "a.jpg");
    writeFile(folder / "a.xmp",
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4'/></rdf:RDF></x:xmpmeta>");
    EXPECT_TRUE(image->reload());
    EXPECT_EQ(image->getImageUTI(), "public.png");
    EXPECT_EQ(image->metadata().getTag(Metadata::ImageIO, Metadata::Rating)->integer(), 4);
}

// A disk gives them for data that it never got.
TEST(ImageTest, readsNoZerosForEver)
{
    const PictureFolder folder;
    for (const char *command : {"convert photo.png -interlace JPEG a.jpg && head -c 700 a.jpg >picture",
             "head -c 100 a.jpg >picture", "cp photo.png picture", "head -c 33 photo.png >picture"}) {
        folder.make(command, "picture");
        std::filesystem::resize_file(folder / "picture", uintmax_t(1) << 40);
        Image(folder / "picture").thumbnailOfSize({100, 100}, ReadingQuality::Thumbnail)->reload();
    }
}

TEST(ImageTest, sharesWhatIsKnownOfAPath)
{
    const PictureFolder folder;
    folder.make("convert photo.png a.jpg && exiftool -q -n -Orientation=6 a.jpg", "a.jpg");
    const auto loaded = std::make_shared<Image>(folder / "a.jpg");
    const auto other = std::make_shared<Image>(folder / "a.jpg");
    EXPECT_EQ(other->getImageGroup()->getSize(false), KXSize());
    ASSERT_TRUE(loaded->reload());
    EXPECT_EQ(other->getImageGroup()->getSize(false), KXSize(37, 23));
    EXPECT_EQ(other->getImageGroup()->getSize(true), KXSize(23, 37));
    EXPECT_EQ(MetadataGroup(other).getTag(Metadata::Image, 274)->integer(), 6);

    other->renamedTo(folder / "b.jpg");
    EXPECT_EQ(MetadataGroup(other).getTag(Metadata::Image, 274), nullptr);
}

TEST(ImageTest, makesTheSameThumbnailFromPixelsAndFromTheFile)
{
    const PictureFolder folder;
    folder.make("convert photo.png -resize '1200x900!' a.png", "a.png");
    const auto image = std::make_shared<Image>(folder / "a.png");
    const auto fromFile = image->thumbnailOfSize({200, 200}, ReadingQuality::Thumbnail);
    ASSERT_TRUE(fromFile->reload());
    ASSERT_TRUE(image->reload());
    const auto fromPixels = image->thumbnailOfSize({200, 200}, ReadingQuality::Thumbnail);
    EXPECT_EQ(fromPixels->state(), Image::State::Loaded);
    EXPECT_EQ(fromPixels->size(), KXSize(1200, 900));
    EXPECT_EQ(fromPixels->frames().at(0)->size(), KXSize(200, 150));
    EXPECT_LT(difference(pixelsOf(*fromFile), pixelsOf(*fromPixels)), 8);
}

TEST(ImageTest, fitsSizes)
{
    struct Case {
        KXSize size, box, small, large;
    };
    for (const Case &c : {Case{{100, 50}, {400, 400}, {100, 50}, {400, 200}},
             Case{{4000, 3000}, {256, 256}, {256, 192}, {256, 192}},
             Case{{3, 20000}, {100, 100}, {1, 100}, {1, 100}},
             Case{{1, 1 << 24}, {4000, 4000}, {1, 4000}, {1, 4000}}}) {
        EXPECT_EQ(Image::resize(c.size, c.box, false), c.small);
        EXPECT_EQ(Image::resize(c.size, c.box, true), c.large);
    }
}

TEST(ImageTest, servesTheSmallestLayerThatSuffices)
{
    const PictureFolder folder;
    const auto image = loadBytes(folder.make("convert photo.png -resize '1200x900!' a.png", "a.png"));
    const auto frame = image->frames().at(0);
    auto widthFor = [&](KXSize size) { return frame->getCompositeLayer(size)->size().width; };
    EXPECT_EQ(widthFor({600, 450}), 600);
    EXPECT_EQ(widthFor({600, 400}), 1200);
    EXPECT_EQ(widthFor({10, 10}), 300);
    EXPECT_EQ(widthFor({5000, 5000}), 1200);
    EXPECT_EQ(widthFor({}), 1200);
}

// The thread sanitizer judges the rest.
TEST(ImageTest, isLoadedStoppedAndLookedAtByManyThreads)
{
    const PictureFolder folder;
    folder.make("convert photo.png -resize '1600x1200!' a.jpg", "a.jpg");
    const auto image = std::make_shared<Image>(folder / "a.jpg");
    std::atomic<bool> done = false;
    std::jthread looking([&] {
        while (!done) {
            for (const auto &frame : image->frames()) {
                uint32_t pixel;
                frame->getCompositeLayer({300, 300})
                    ->copyToRGBA(reinterpret_cast<uint8_t *>(&pixel), {5, 5, 1, 1}, 4);
                frame->calcOrientation();
            }
            image->getImageUTI();
        }
    });
    std::jthread stopping([&] {
        while (!done) {
            image->abort();
            image->freeBuffers();
        }
    });
    auto load = [&] {
        for (int i = 0; i < 20; ++i) {
            image->reload();
            EXPECT_EQ(image->failure(), "");
        }
    };
    std::jthread loading(load);
    load();
    loading.join();
    done = true;
    stopping.join();
    EXPECT_TRUE(image->reload());
}

} // namespace
