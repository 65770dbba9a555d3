/*
 * Renders small pictures made on the spot and compares the pixels with their source, with a second
 * rendering or with values worked out by hand. recipe() wraps an image and its geometry into a
 * RenderImage, to which a test may attach filters and a proofing colour space; drawn() then
 * renders all of it, and largestDifference() tells how far two results lie apart. Exact
 * comparisons stand where no rounding may show, tolerances where pixels are blended or pass
 * through eight bits twice.
 */
#include "CpuRenderer.h"

#include "IVHistogramData.h"
#include "IVImageStandardFilters.h"
#include "ImagePixels.h"
#include "sRGB.h"
#include "support.h"

#include <random>

#include <QPainter>

namespace {

QImage noise(QSize size, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(size, format);
    // The fixed seed makes the same picture on each call, so a failure can be repeated.
    std::mt19937 random(7);
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x)
            image.setPixel(x, y, random() | 0x80000000); // little alpha loses colours
    }
    return image;
}

// The area is the size of the output, after crop, orientation and scale. The format keeps colours
// apart from alpha, so comparing them needs no division that would add rounding.
QImage drawn(const RenderImage &image, const CpuRenderer &renderer = CpuRenderer())
{
    return renderer.render(
        image, QRect(QPoint(), image.size()), *IVColorSpace::sRGB(), QImage::Format_RGBA8888);
}

// The width has to be even: at 5 the right colour would fill columns 2 and 3 and leave column 4 in
// the left one.
QImage halves(QSize size, QColor left, QColor right)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(left);
    QPainter painter(&image);
    painter.fillRect(size.width() / 2, 0, size.width() / 2, size.height(), right);
    return image;
}

// Without a frame size the image is its own frame. A caller that gives a larger one says that the
// image is a reduced version of that frame, and crop and scale then still count in the frame's
// pixels.
RenderImage recipe(const QImage &image, PictureGeometry geometry = {})
{
    if (geometry.frameSize.isEmpty())
        geometry.frameSize = image.size();
    return {.source = std::make_shared<ImagePixels>(image), .geometry = geometry};
}

// Walks over the size of a, so b must be at least as large. Alpha counts like a colour, and
// pixelColor undoes premultiplying, so images of different formats can be compared.
int largestDifference(const QImage &a, const QImage &b)
{
    int largest = 0;
    for (int y = 0; y < a.height(); ++y) {
        for (int x = 0; x < a.width(); ++x) {
            const QColor p = a.pixelColor(x, y);
            const QColor q = b.pixelColor(x, y);
            largest = std::max({largest, std::abs(p.red() - q.red()), std::abs(p.green() - q.green()),
                std::abs(p.blue() - q.blue()), std::abs(p.alpha() - q.alpha())});
        }
    }
    return largest;
}

} // namespace

TEST(CpuRenderer, ShowsWholePixelsAsTheyAre)
{
    const QImage image = noise({150, 133});
    const QRect crop(7, 11, 131, 97);
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const RenderImage picture = recipe(image, {image.size(), 0, crop, orientation});
        const QImage result = drawn(picture);
        const QTransform toOutput = picture.geometry.transform();
        for (int y = crop.top(); y <= crop.bottom(); ++y) {
            for (int x = crop.left(); x <= crop.right(); ++x) {
                // Pixel centres are mapped, not corners. Mirrored across a width of 131, the
                // corner 0 would land on 131, outside the picture, while the centre 0.5 lands on
                // 130.5 and so in pixel 130.
                const QPointF place = toOutput.map(QPointF(x + 0.5, y + 0.5));
                ASSERT_EQ(result.pixelColor(int(place.x()), int(place.y())), image.pixelColor(x, y))
                    << orientation;
            }
        }
    }
}

TEST(CpuRenderer, GivesTheSamePixelsForAnyTilingAndThreads)
{
    const QImage image = noise({400, 300}, QImage::Format_ARGB32);
    auto filters = std::make_shared<IVImageStandardFilters>();
    // These are the filters a tile could get wrong: sharpening needs neighbours beyond the tile's
    // edge, while vignette and grain depend on the place in the whole picture and not in the tile.
    for (const IVImageStandardFilters::Value value :
        {IVImageStandardFilters::Value::Sharpen, IVImageStandardFilters::Value::VignetteAmount,
            IVImageStandardFilters::Value::FilmGrainIntensity})
        filters->setValue(value, 1);
    filters->setEnabled(IVImageStandardFilters::Group::Basic, true);
    filters->setShift(IVImageStandardFilters::ColorFamily::Red, {20, 30, -50});
    for (const double angle : {0.0, 7.0}) {
        for (const double scale : {0.37, 1.0, 1.7}) {
            RenderImage picture = recipe(image, {image.size(), angle, {20, 10, 350, 280}, 6, scale});
            picture.filters = filters;
            picture.proofing = IVColorSpace::adobeRGB1998();
            const QImage whole = drawn(picture);
            EXPECT_EQ(drawn(picture, CpuRenderer(4)), whole);

            QImage tiled(whole.size(), whole.format());
            for (int y = 0; y < whole.height(); y += 61) {
                for (int x = 0; x < whole.width(); x += 47) {
                    // The last column and row of tiles are cut to the picture, so together the
                    // tiles write each pixel of the uninitialised image once.
                    const QRect tile = QRect(x, y, 47, 61) & whole.rect();
                    const QImage part =
                        CpuRenderer().render(picture, tile, *IVColorSpace::sRGB(), whole.format());
                    // Rows are copied one at a time because a tile and the whole have different
                    // strides; the 4 is the bytes of an RGBA8888 pixel.
                    for (int row = 0; row < tile.height(); ++row)
                        std::copy_n(
                            part.constScanLine(row), tile.width() * 4, tiled.scanLine(y + row) + x * 4);
                }
            }
            EXPECT_EQ(tiled, whole) << angle << " " << scale;
        }
    }
}

TEST(CpuRenderer, ShrinksEvenlyAndSharply)
{
    QImage image = halves({600, 400}, Qt::black, Qt::white);
    // The edge at column 300 lands at 300 * 0.4 = 120, exactly between two pixels. The pixels next
    // to it may miss black and white by a tenth, those two further out may not miss at all.
    const QImage result = drawn(recipe(image, {image.size(), 0, {}, 1, 0.4}));
    EXPECT_EQ(qRed(result.pixel(117, 80)), 0);
    EXPECT_LT(qRed(result.pixel(119, 80)), 26);
    EXPECT_GT(qRed(result.pixel(120, 80)), 229);
    EXPECT_EQ(qRed(result.pixel(122, 80)), 255);

    // Lines of one pixel become an even grey, whatever the scale.
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            image.setPixel(x, y, x % 2 ? 0xffffff : 0);
    }
    // Plain averaging over the 2.5 columns under a pixel would swing between 102 and 153, as one
    // or one and a half of them are white. The middle of 128 also shows that encoded values are
    // averaged; averaged light would give about 188. The outer ten pixels are left out, as the
    // picture's border may affect them.
    const QImage grey = drawn(recipe(image, {image.size(), 0, {}, 1, 0.4}));
    for (int x = 10; x < 230; ++x)
        EXPECT_NEAR(qRed(grey.pixel(x, 80)), 128, 10);
}

TEST(CpuRenderer, LetsNoColorOfTransparentPixelsIn)
{
    QImage image(100, 100, QImage::Format_ARGB32);
    image.fill(QColor(0, 255, 0, 0));
    QPainter painter(&image);
    painter.fillRect(0, 0, 51, 100, Qt::red);
    painter.end();
    // At half size, output pixel 25 covers columns 50 and 51, one red and one transparent, hence
    // the alpha near 128. The hidden green must weigh nothing, so the red stays at 255 instead of
    // being mixed.
    const QImage result = drawn(recipe(image, {image.size(), 0, {}, 1, 0.5}));
    const QColor edge = result.pixelColor(25, 20);
    EXPECT_NEAR(edge.alpha(), 128, 20);
    EXPECT_EQ(edge.red(), 255);
    EXPECT_EQ(edge.green(), 0);
}

TEST(CpuRenderer, DrawsSmallerSourcesAtTheirFramesSize)
{
    QImage image(400, 300, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.fillRect(image.rect(), QGradient(QGradient::WarmFlame));
    painter.end();
    const QImage half = image.scaled(200, 150, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (const double angle : {0.0, 12.0}) {
        // The geometry is the same for both sources and counts in pixels of the 400 by 300 frame.
        // The smaller source has to be enlarged by two on the way without moving the picture.
        const PictureGeometry geometry{image.size(), angle, {50, 40, 300, 200}, 8, 0.4};
        EXPECT_LE(largestDifference(drawn(recipe(image, geometry)), drawn(recipe(half, geometry))), 2);
    }
}

TEST(CpuRenderer, WritesEveryFormat)
{
    const QImage image = noise({20, 10}, QImage::Format_ARGB32);
    const RenderImage picture = recipe(image);
    for (const QImage::Format format : {QImage::Format_ARGB32, QImage::Format_RGBA8888, QImage::Format_RGBA64,
             QImage::Format_RGBA32FPx4, QImage::Format_ARGB32_Premultiplied,
             QImage::Format_RGBA8888_Premultiplied, QImage::Format_RGBA64_Premultiplied}) {
        // The noise has an alpha of at least 128. Premultiplied eight-bit formats then keep
        // colours in steps of up to two levels, which the tolerance allows for.
        const QImage result = CpuRenderer().render(picture, image.rect(), *IVColorSpace::sRGB(), format);
        EXPECT_LE(largestDifference(result, image), 2) << format;
    }
}

TEST(CpuRenderer, PutsNoColorAboveItsAlpha)
{
    // Scaling by 0.9 blends neighbours of different alpha, where overshoot or rounding could lift
    // a colour above its alpha.
    const RenderImage picture = recipe(noise({200, 100}, QImage::Format_ARGB32), {{200, 100}, 0, {}, 1, 0.9});
    const QImage result =
        CpuRenderer().render(picture, QRect(QPoint(), picture.size()), *IVColorSpace::sRGB());
    for (int y = 0; y < result.height(); ++y) {
        for (int x = 0; x < result.width(); ++x) {
            // Read straight from memory, because pixelColor would divide by alpha and hide the
            // stored values.
            const QRgb pixel = reinterpret_cast<const QRgb *>(result.constScanLine(y))[x];
            ASSERT_LE(std::max({qRed(pixel), qGreen(pixel), qBlue(pixel)}), qAlpha(pixel)) << x << ", " << y;
        }
    }
}

TEST(CpuRenderer, StopsWhenAsked)
{
    std::stop_source stop;
    // Asked before rendering starts, so the result can't depend on timing. A stopped rendering
    // returns a null image, not a partly drawn one.
    stop.request_stop();
    const QImage image = noise({20, 10});
    EXPECT_TRUE(CpuRenderer()
                    .render(recipe(image), image.rect(), *IVColorSpace::sRGB(), QImage::Format_RGB32,
                        stop.get_token())
                    .isNull());
}

TEST(CpuRenderer, DoublesLightWithEachStop)
{
    QImage image(256, 1, QImage::Format_RGB32);
    for (int x = 0; x < 256; ++x)
        image.setPixel(x, 0, qRgb(x, x, x));
    auto filters = std::make_shared<IVImageStandardFilters>();
    filters->setValue(IVImageStandardFilters::Value::Exposure, 1);
    filters->setEnabled(IVImageStandardFilters::Group::Basic, true);
    RenderImage picture = recipe(image);
    picture.filters = filters;
    const QImage result = drawn(picture);
    for (int x = 0; x < 256; ++x) {
        // Exposure works on light, not on encoded values: 128 decodes to about 0.216, doubles to
        // 0.432 and comes back as 176. From 188 upwards the doubled light passes 1 and is cut to
        // 255.
        const double expected = encodedSRGB(std::min(2 * decodedSRGB(x / 255.0), 1.0));
        EXPECT_EQ(qRed(result.pixel(x, 0)), std::lround(expected * 255));
    }
}

TEST(CpuRenderer, SharpensEdgesOnly)
{
    const QImage image = halves({60, 40}, qRgb(150, 90, 60), qRgb(180, 120, 90));
    auto filters = std::make_shared<IVImageStandardFilters>();
    filters->setValue(IVImageStandardFilters::Value::Sharpen, 1);
    filters->setEnabled(IVImageStandardFilters::Group::Basic, true);
    RenderImage picture = recipe(image);
    picture.filters = filters;
    const QImage result = drawn(picture);
    // Far from the edge between columns 29 and 30 nothing may change. At the edge the dark side
    // has to fall below its 150 and the bright side rise above its 180.
    EXPECT_EQ(result.pixel(0, 0), image.pixel(0, 0));
    EXPECT_EQ(result.pixel(59, 39), image.pixel(59, 39));
    EXPECT_LT(qRed(result.pixel(29, 20)), 145);
    EXPECT_GT(qRed(result.pixel(30, 20)), 185);
}

TEST(CpuRenderer, ChangesColorsOfNoisyThingsEvenlyUpToTheirEdges)
{
    // A cheek in front of the sky.
    const QImage clean = halves({120, 60}, qRgb(226, 184, 164), qRgb(120, 160, 210));
    QImage noisy = clean;
    std::mt19937 random(7);
    for (int y = 0; y < clean.height(); ++y) {
        for (int x = 0; x < clean.width(); ++x) {
            // Adds -6 to 6 to a part. The colours lie between 120 and 226, so nothing reaches 0 or
            // 255, where clipping would hide some of the noise.
            const auto part = [&random](int value) { return value - 6 + int(random() % 13); };
            const QRgb color = clean.pixel(x, y);
            noisy.setPixel(x, y, qRgb(part(qRed(color)), part(qGreen(color)), part(qBlue(color))));
        }
    }
    const auto noiseOf = [](const QImage &a, const QImage &b) {
        double sum = 0;
        for (int y = 0; y < a.height(); ++y) {
            for (int x = 0; x < a.width(); ++x)
                sum += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y)));
        }
        return sum / (a.width() * a.height());
    };

    using Family = IVImageStandardFilters::ColorFamily;
    for (const Family family : {Family::Red, Family::Orange, Family::Cyan, Family::Blue}) {
        for (const IVImageStandardFilters::Shift &shift :
            {IVImageStandardFilters::Shift{0, 0, -100}, {0, 100, 0}}) {
            auto filters = std::make_shared<IVImageStandardFilters>();
            filters->setShift(family, shift);
            RenderImage cleanPicture = recipe(clean);
            RenderImage noisyPicture = recipe(noisy);
            cleanPicture.filters = noisyPicture.filters = filters;
            const QImage result = drawn(cleanPicture);
            // The clean picture with the same shift is the reference, so only the noise is
            // measured and not the wanted change. A hue that flips from pixel to pixel would get a
            // different shift each time and multiply the noise.
            EXPECT_LT(noiseOf(drawn(noisyPicture), result), 1.6 * noiseOf(noisy, clean))
                << int(family) << " " << shift.lightness;
            // The columns on both sides of the edge must match the far ends of their halves:
            // whatever evens out the noise may not carry one half's change into the other.
            EXPECT_EQ(result.pixel(59, 30), result.pixel(0, 30));
            EXPECT_EQ(result.pixel(60, 30), result.pixel(119, 30));
        }
    }
}

TEST(IVHistogramData, CountsDrawnPixels)
{
    QImage image(30, 20, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    // The temporary painter ends with this statement, before the image is handed on.
    QPainter(&image).fillRect(0, 0, 10, 20, QColor(10, 200, 30));
    IVHistogramData histogram(recipe(image));
    using Channel = IVHistogramData::Channel;
    // Only the 10 * 20 opaque pixels count. The 400 transparent ones would otherwise show up at 0.
    EXPECT_EQ(histogram.counts(Channel::Red)[10], 200);
    EXPECT_EQ(histogram.counts(Channel::Red)[0], 0);
    EXPECT_EQ(histogram.counts(Channel::Luminance)[124], 200); // 3 + 118 + 3.3
    EXPECT_EQ(histogram.getHistogramMaxForType(IVHistogramData::Type::Blue), 200);
    histogram.smoothHistogram();
    // Smoothing leaves half of a count in place and gives a quarter to either neighbour: 200
    // becomes 50, 100, 50.
    EXPECT_EQ(histogram.counts(Channel::Green)[199], 50);
    EXPECT_EQ(histogram.counts(Channel::Green)[200], 100);
}

TEST(CpuRenderer, ProofsWhatWasAdjusted)
{
    const QImage image = noise({64, 64}).convertToFormat(QImage::Format_RGB32);
    auto filters = std::make_shared<IVImageStandardFilters>();
    filters->setValue(IVImageStandardFilters::Value::Exposure, 1.5);
    filters->setValue(IVImageStandardFilters::Value::VignetteAmount, 50);
    filters->setEnabled(IVImageStandardFilters::Group::Basic, true);
    RenderImage picture = recipe(image);
    picture.filters = filters;
    // Takes the adjusted picture as a new source, so proofing it must match adjusting and proofing
    // in one go. Proofing before the filters would differ by far more than the 3 levels left for
    // the rounding in between.
    RenderImage adjusted = recipe(drawn(picture));
    adjusted.proofing = picture.proofing = IVColorSpace::genericCMYK();
    EXPECT_LE(largestDifference(drawn(picture), drawn(adjusted)), 3);

    // Filters and proofing are both still set; this kind has to pass over the two and give back
    // the source exactly.
    picture.filterKind = FilterKind::Unadjusted;
    EXPECT_EQ(largestDifference(drawn(picture), image), 0);
}
