#include "Frame.h"
#include "pictures.h"

using namespace KXImageIO;

namespace {

// A marker segment behind the start of the file.
std::string withSegment(const std::string &jpeg, char marker, const std::string &data)
{
    const size_t length = data.size() + 2;
    return jpeg.substr(0, 2) + '\xFF' + marker + char(length >> 8) + char(length) + data + jpeg.substr(2);
}

class JPEGImageSourceTest : public testing::Test {
protected:
    PictureFolder m_folder;
};

TEST_F(JPEGImageSourceTest, decodesWhatTheCodecsOwnToolDoes)
{
    for (const char *options : {"", "-sampling-factor 1x1", "-interlace JPEG", "-colorspace gray",
             "-define jpeg:arithmetic-coding=true", "-define jpeg:restart-interval=1"}) {
        const std::string jpeg =
            m_folder.make("convert photo.png " + std::string(options) + " a.jpg", "a.jpg");
        m_folder.make("djpeg a.jpg >a.ppm", "a.ppm");
        EXPECT_LT(difference(pixelsOf(*loadBytes(jpeg)), referencePixels(m_folder, "convert a.ppm")), 0.01)
            << options;
    }
}

TEST_F(JPEGImageSourceTest, keepsTheInksOfAPrintedPicture)
{
    const std::string jpeg = m_folder.make("convert photo.png -colorspace CMYK a.jpg", "a.jpg");
    const std::string inks = m_folder.make("convert a.jpg -depth 8 cmyk:inks", "inks");
    auto layer = loadBytes(jpeg)->frames().at(0)->getCompositeLayer({});
    std::string pixels(inks.size(), 0);
    layer->copyToRGBA(
        reinterpret_cast<uint8_t *>(pixels.data()), KXRect(layer->size()), size_t(layer->size().width) * 4);
    EXPECT_EQ(layer->format().colorModel, ColorModel::CMYK);
    EXPECT_EQ(pixels, inks);
}

TEST_F(JPEGImageSourceTest, loadsAtTheSizeAskedFor)
{
    m_folder.make("convert photo.png -resize '960x720!' -blur 0x9 a.jpg", "a.jpg");
    const auto image = Image(m_folder / "a.jpg").thumbnailOfSize({100, 100}, ReadingQuality::Thumbnail);
    ASSERT_TRUE(image->reload()) << image->failure();
    EXPECT_EQ(image->size(), KXSize(960, 720));
    EXPECT_EQ(image->frames().at(0)->size(), KXSize(100, 75));
    EXPECT_LT(difference(pixelsOf(*image), referencePixels(m_folder, "convert a.jpg -resize '100x75!'")), 12);
}

TEST_F(JPEGImageSourceTest, keepsTheRowsBeforeTheEndOfACutFile)
{
    const std::string jpeg = m_folder.make("convert photo.png -resize 200x200 a.jpg", "a.jpg");
    const auto whole = pixelsOf(*loadBytes(jpeg));
    const auto image = loadBytes(jpeg.substr(0, jpeg.size() / 2));
    const auto part = pixelsOf(*image);
    ASSERT_EQ(image->state(), Image::State::Loaded);
    EXPECT_FALSE(image->frames().at(0)->getCompositeLayer({})->isComplete());
    const size_t someRows = size_t(whole.size.width) * 4 * 16;
    EXPECT_TRUE(
        std::equal(whole.samples.begin(), whole.samples.begin() + long(someRows), part.samples.begin()));
    EXPECT_EQ(part.samples.back(), 0);
}

TEST_F(JPEGImageSourceTest, joinsTheProfileInItsOrder)
{
    const std::string jpeg = m_folder.make("convert photo.png a.jpg", "a.jpg");
    const std::string name("ICC_PROFILE\0", 12);
    auto profileOf = [&](std::initializer_list<std::string> parts) {
        std::string file = jpeg;
        for (const std::string &part : parts)
            file = withSegment(file, '\xE2', name + part);
        auto profile = loadBytes(file)->frames().at(0)->getCompositeLayer({})->format().profile;
        return profile ? std::string(profile->begin(), profile->end()) : "none";
    };
    EXPECT_EQ(profileOf({"\2\3b", "\1\3a", "\3\3c"}), "abc");
    EXPECT_EQ(profileOf({"\2\3b", "\2\3a", "\3\3c"}), "none");
    EXPECT_EQ(profileOf({"\1\3a", "\2\3b"}), "none");
}

TEST_F(JPEGImageSourceTest, readsCommentAndResolution)
{
    const std::string jpeg =
        m_folder.make("convert photo.png -density 118 -units PixelsPerCentimeter a.jpg", "a.jpg");
    const auto dots = [](const Image &image) {
        const auto layer = image.frames().at(0)->getCompositeLayer({});
        return std::pair(layer->format().horizontalResolution, layer->format().verticalResolution);
    };
    const auto image = loadBytes(withSegment(jpeg, '\xFE', "one\r\ntwo"));
    EXPECT_EQ(image->metadata().getTag(Metadata::Image, 0x9286)->text(), "one\ntwo");
    EXPECT_EQ(dots(*image), std::pair(300, 300));

    const std::string exif("Exif\0\0II*\0\x08\0\0\0\2\0"
                           "\x1A\1\5\0\1\0\0\0\x26\0\0\0\x1B\1\5\0\1\0\0\0\x26\0\0\0\0\0\0\0"
                           "\x58\2\0\0\1\0\0\0",
        52);
    EXPECT_EQ(dots(*loadBytes(withSegment(jpeg, '\xE1', exif))), std::pair(600, 600));
}

TEST_F(JPEGImageSourceTest, readsXMPWithAndWithoutItsName)
{
    const std::string jpeg = m_folder.make("convert photo.png a.jpg", "a.jpg");
    const std::string packet =
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4'/></rdf:RDF></x:xmpmeta>";
    for (const std::string &name : {std::string("http://ns.adobe.com/xap/1.0/") + '\0', std::string()}) {
        const auto image = loadBytes(withSegment(jpeg, '\xE1', name + packet));
        const auto rating = image->metadata().getTag(Metadata::ImageIO, Metadata::Rating);
        ASSERT_TRUE(rating) << name;
        EXPECT_EQ(rating->integer(), 4);
    }
}

} // namespace
