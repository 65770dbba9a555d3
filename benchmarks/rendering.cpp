// How long drawing takes: a view's worth of pixels, and a whole photo for saving.

#include "CpuRenderer.h"
#include "IVImageStandardFilters.h"
#include "ImagePixels.h"

#include <cstring>

#include <benchmark/benchmark.h>

namespace {

constexpr QSize view(1920, 1080);
constexpr QSize photo(6000, 4000);

// A pattern of slow gradients that is the same in each run. The sums wrap at 256: at x = 1919, y =
// 1079 the first byte is 274 + 359 = 633, stored as 121.
QImage picture(QSize size)
{
    QImage image(size, QImage::Format_RGBX8888);
    for (int y = 0; y < size.height(); ++y) {
        uchar *pixel = image.scanLine(y);
        for (int x = 0; x < size.width(); ++x, pixel += 4) {
            pixel[0] = uchar(x / 7 + y / 3);
            // The remainder by 13 makes neighbouring pixels differ, so the picture isn't smooth.
            // The difference before it can be negative and wraps as well.
            pixel[1] = uchar(x / 11 - y / 5 + (x * y) % 13);
            pixel[2] = uchar(y / 9 + x / 2);
            // Format_RGBX8888 demands 255 in the unused byte.
            pixel[3] = 255;
        }
    }
    return image;
}

// All adjustments but those that look at neighbours or make noise.
std::shared_ptr<const IVImageStandardFilters> everything()
{
    using Filters = IVImageStandardFilters;
    using Value = Filters::Value;
    auto filters = std::make_shared<Filters>();
    // The first pair is spelled out to settle the type of the list; the others, whole numbers
    // included, are converted to it.
    for (const auto &[value, number] :
        {std::pair(Value::Temperature, 5200.0), {Value::Exposure, 0.5}, {Value::Contrast, 0.3},
            {Value::Brightness, 0.1}, {Value::Saturation, 1.2}, {Value::Vibrance, 0.3},
            {Value::Highlight, -40}, {Value::Shadow, 50}, {Value::VignetteAmount, 30}})
        filters->setValue(value, number);
    filters->setEnabled(Filters::Group::Basic, true);
    filters->setLevels(Filters::Channel::RGB, {{10, 120, 240}, {}});
    filters->setCurve(Filters::Channel::Luminance, {{0, 0}, {90, 110}, {255, 255}});
    filters->setShift(Filters::ColorFamily::Blue, {20, 10, -10});
    return filters;
}

// One adjustment alone, at 0.5, for those that everything() leaves out.
std::shared_ptr<const IVImageStandardFilters> with(IVImageStandardFilters::Value value)
{
    auto filters = std::make_shared<IVImageStandardFilters>();
    filters->setValue(value, 0.5);
    filters->setEnabled(IVImageStandardFilters::Group::Basic, true);
    return filters;
}

// Source, geometry and renderer are made before the loop, so only render is timed, over the full
// size of the result. Without filters the pointer is null.
void draw(benchmark::State &state, const QImage &image, double scale, double angle,
    std::shared_ptr<const IVImageStandardFilters> filters, int threads,
    const IVColorSpace::Pointer &screen = IVColorSpace::sRGB())
{
    const RenderImage recipe{.source = std::make_shared<ImagePixels>(image),
        .geometry = {image.size(), angle, {}, 1, scale},
        .filters = std::move(filters)};
    const CpuRenderer renderer(threads);
    for (auto _ : state) {
        benchmark::DoNotOptimize(renderer.render(recipe, QRect(QPoint(), recipe.size()), *screen));
    }
}

// A yardstick for the drawing below: the least that filling a view can cost, including the memory
// for a new image in each iteration.
void copyBytes(benchmark::State &state)
{
    const QImage image = picture(view);
    for (auto _ : state) {
        QImage copy(image.size(), image.format());
        std::memcpy(copy.bits(), image.constBits(), image.sizeInBytes());
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(copyBytes)->Unit(benchmark::kMillisecond)->UseRealTime();

void scaleWithQt(benchmark::State &state)
{
    // Converted before the loop so that the conversion isn't timed. The source has 3072 x 1728
    // pixels, as in viewShrunk, which makes the two comparable.
    const QImage image = picture(view * 1.6).convertToFormat(QImage::Format_RGB32);
    for (auto _ : state)
        benchmark::DoNotOptimize(image.scaled(view, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}
BENCHMARK(scaleWithQt)->Unit(benchmark::kMillisecond)->UseRealTime();

// The arguments are those of draw after the state: picture, scale, angle in the geometry, filters,
// threads and perhaps a screen. They are evaluated when the benchmark is called, ahead of its
// loop, so painting the pattern costs no measured time.
#define DRAW(name, ...)                                                                                      \
    BENCHMARK_CAPTURE(draw, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()

DRAW(viewAt100Percent, picture(view), 1, 0, nullptr, 1);
// 3072 * 1 / 1.6 = 1920, so the result is as large as the view although the source has 2.56 times
// its pixels.
DRAW(viewShrunk, picture(view * 1.6), 1 / 1.6, 0, nullptr, 1);
DRAW(viewStraightened, picture(view * 1.6), 1 / 1.6, 3, nullptr, 1);
// The only one that replaces the default screen, sRGB. Compared with viewAt100Percent it shows
// what the conversion of colours costs.
DRAW(viewOnAWideScreen, picture(view), 1, 0, nullptr, 1, IVColorSpace::adobeRGB1998());
DRAW(viewAdjustedByOneThread, picture(view), 1, 0, everything(), 1);
// The same work as the line before with eight threads instead of one, so the ratio of the two
// tells what the threads bring.
DRAW(viewAdjusted, picture(view), 1, 0, everything(), 8);
DRAW(viewSharpened, picture(view), 1, 0, with(IVImageStandardFilters::Value::Sharpen), 1);
DRAW(viewWithGrain, picture(view), 1, 0, with(IVImageStandardFilters::Value::FilmGrainIntensity), 1);
// 24 million pixels against the 2.07 million of a view, so about 11.6 times the time of
// viewAdjusted is to be expected if the cost grows with the pixels.
DRAW(photoAdjusted, picture(photo), 1, 0, everything(), 8);

} // namespace

BENCHMARK_MAIN();
