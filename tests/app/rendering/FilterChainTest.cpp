/*
 * Sends single pixels through a filter chain and holds the result against reference formulas.
 * with() makes the settings, filtered() builds the chain and runs its stages in order, and
 * expectFormula() repeats this over a grid of colours. The conversions to and from YIQ and HSL
 * serve several formulas and work on the same parts from 0 to 1 as the filters. Where a formula
 * doesn't cover a colour, it returns filtered() itself; such a colour can't fail there, so another
 * test has to look after it.
 */
#include "FilterChain.h"

#include "IVImageStandardFilters.h"
#include "IVLevelsFilter.h"
#include "IVSplineCurve.h"
#include "IVWhiteBalanceFilter.h"
#include "PixelSpan.h"
#include "support.h"

#include <cmath>

#include <QRgb>

// Every filter against its formula, written down step by step in double precision.

using Filters = IVImageStandardFilters;
using Value = Filters::Value;
using Group = Filters::Group;
using Channel = Filters::Channel;
using Family = Filters::ColorFamily;
using Color = std::array<double, 3>;

namespace {

double limited(double value)
{
    return std::clamp(value, 0.0, 1.0);
}

Color each(const Color &color, auto function)
{
    return {function(color[0]), function(color[1]), function(color[2])};
}

// Place and size matter only to filters that depend on the position, such as the vignette.
// Sharpening needs neighbours, which a single pixel lacks, so it isn't run here.
Color filtered(const Filters &settings, const Color &color, QPoint place = {}, QSize size = {100, 80},
    FilterKind kind = FilterKind::Full)
{
    const FilterChain chain(
        {.geometry = {size}, .filters = std::make_shared<Filters>(settings), .filterKind = kind});
    PixelSpan span;
    span.count = 1;
    span.x = place.x();
    span.y = place.y();
    span.red[0] = float(color[0]);
    span.green[0] = float(color[1]);
    span.blue[0] = float(color[2]);
    // At an alpha of 1 a colour is the same whether premultiplied or not, so storing and loading
    // the pixel can't change it.
    span.alpha[0] = 1;
    const auto apply = [&span](const FilterChain::Filters &filters) {
        for (const auto &filter : filters)
            filter(span);
    };
    // The order of the stages is part of what is tested, since most filters don't commute.
    apply(chain.beforeSharpening);
    apply(chain.afterSharpening);
    apply(chain.coded);
    // Selective colour works on an image and not on a span, so the pixel is stored, treated as an
    // image of one by one and loaded again for the filters that follow.
    if (chain.selectiveColor) {
        Pixel pixel;
        span.store(&pixel);
        chain.selectiveColor->apply(&pixel, {1, 1});
        span.load(&pixel, 1);
    }
    apply(chain.afterSelectiveColor);
    return {span.red[0], span.green[0], span.blue[0]};
}

void expectFormula(
    const Filters &settings, const std::function<Color(const Color &)> &formula, double tolerance = 5e-4)
{
    // The values include 0 and 1, where clipping and division by zero would show, and greys such
    // as 0.2, 0.2, 0.2, which have no hue. The first colour that fails ends the grid.
    for (const double red : {0.0, 0.02, 0.1, 0.2, 0.35, 0.5, 0.6, 0.8, 0.95, 1.0}) {
        for (const double green : {0.0, 0.03, 0.2, 0.4, 0.5, 0.75, 1.0}) {
            for (const double blue : {0.0, 0.01, 0.2, 0.45, 0.7, 0.9, 1.0}) {
                const Color color = {red, green, blue};
                ASSERT_THAT(filtered(settings, color),
                    testing::Pointwise(testing::DoubleNear(tolerance), formula(color)))
                    << testing::PrintToString(color);
            }
        }
    }
}

Filters with(std::initializer_list<std::pair<Value, double>> values)
{
    Filters settings;
    for (const auto &[value, number] : values)
        settings.setValue(value, number);
    // White balance, exposure, colour controls and vibrance do nothing without this group, as the
    // last FilterChain test shows. Curves, levels and shifts are set without it.
    settings.setEnabled(Group::Basic, true);
    return settings;
}

// Roots stand in for encoded values, so this takes linear light; fromYIQ() squares them again.
Color toYIQ(const Color &color)
{
    const auto [r, g, b] = each(color, [](double c) { return std::sqrt(c); });
    return {0.299 * r + 0.587 * g + 0.114 * b, 0.596 * r - 0.2755 * g - 0.321 * b,
        0.212 * r - 0.523 * g + 0.311 * b};
}

Color fromYIQ(const Color &color)
{
    const auto [y, i, q] = color;
    // A strong colour can leave a root below zero once its brightness is changed. Squaring would
    // turn -0.1 into 0.01, so such roots become 0 first.
    return each({1.00048 * y + 0.955558 * i + 0.619549 * q, 0.999864 * y - 0.271545 * i - 0.646786 * q,
                    0.999446 * y - 1.10803 * i + 1.70542 * q},
        [](double root) { return root > 0 ? root * root : 0; });
}

// The hue comes out in turns, 0 to 1, and grey gets 0, which is also the hue of red.
Color toHSL(const Color &color)
{
    const auto [r, g, b] = color;
    const auto [min, max] = std::minmax({r, g, b});
    const double l = (max + min) / 2;
    // Leaves before the divisions below. Black and white go this way too, so neither divisor of
    // the saturation can be 0 afterwards.
    if (max == min)
        return {0, 0, l};
    const double s = l < 0.5 ? (max - min) / (max + min) : (max - min) / (2 - max - min);
    double h = 0;
    // No else is needed, as two parts that share the maximum agree on the hue: yellow gets 1 from
    // the red branch and 2 - 1 = 1 from the green one.
    if (max == r)
        h = (g - b) / (max - min);
    if (max == g)
        h = 2 + (b - r) / (max - min);
    if (max == b)
        h = 4 + (r - g) / (max - min);
    h *= 60;
    return {(h < 0 ? h + 360 : h) / 360, s, l};
}

Color fromHSL(const Color &color)
{
    const auto [h, s, l] = color;
    if (s == 0)
        return {l, l, l};
    const double t1 = l < 0.5 ? l * (1 + s) : l + s - l * s;
    const double t2 = 2 * l - t1;
    const auto part = [&](double p) {
        if (6 * p < 1)
            return t2 + (t1 - t2) * 6 * p;
        if (2 * p < 1)
            return t1;
        return 3 * p < 2 ? t2 + (t1 - t2) * (0.66666 - p) * 6 : t2;
    };
    // Red and blue read the same curve as green, a third of a turn ahead and behind, wrapped into
    // 0 to 1. Pure red has t1 = 1 and t2 = 0: red reads at 0.33333 and gets 1, green at 0 and blue
    // at 0.66667 both get 0.
    const double red = h + 0.33333;
    const double blue = h - 0.33333;
    return {part(red > 1 ? red - 1 : red), part(h), part(blue < 0 ? blue + 1 : blue)};
}

// Darker, no colour gets stronger than it was.
double keptSaturation(double saturation, double lightness, double newLightness)
{
    // HSL measures saturation against the spread that a lightness has room for, which is widest at
    // 0.5. Going from 0.9 down to 0.5, the room grows from 0.1 to 0.5, so the saturation is cut to
    // a fifth to keep the same spread. Where the room shrinks, the minimum leaves the saturation
    // alone.
    const auto room = [](double l) { return std::min(l, 1 - l); };
    return newLightness < lightness ? saturation * std::min(1.0, room(lightness) / room(newLightness))
                                    : saturation;
}

// Colours with less between their parts follow lightness in another way, which has a test of its own.
constexpr double pale = 0.199;

// The formulas compare this with pale. Since 1 - 0.8 comes out just under 0.2 in doubles, a limit
// of 0.199 still has such colours checked.
double spread(const Color &color)
{
    return std::ranges::max(color) - std::ranges::min(color);
}

// Hue, saturation and perceived brightness of the roots, sextant by sextant: which part is largest, which
// lies between.
constexpr double weights[] = {0.299, 0.587, 0.114};
constexpr int sextants[6][3] = {{0, 1, 2}, {1, 0, 2}, {1, 2, 0}, {2, 1, 0}, {2, 0, 1}, {0, 2, 1}};

// Keeps the weighted brightness and the place of the middle part between the other two, and
// changes only how far the smallest lies below the largest. A factor of 0 gives a grey of the same
// brightness: pure red becomes 0.299 in all parts.
Color saturated(const Color &linear, double factor)
{
    const Color color = each(linear, [](double c) { return std::sqrt(c); });
    double brightness = 0;
    for (int c = 0; c < 3; ++c)
        brightness += weights[c] * color[c] * color[c];
    brightness = std::sqrt(brightness);
    // Grey has no hue to strengthen, and h below would divide by zero.
    if (color[0] == color[1] && color[1] == color[2])
        return linear;
    for (const auto &[large, middle, small] : sextants) {
        // With two equal parts more than one sextant fits; the first one is taken, and the others
        // would lead to the same colour.
        if (color[large] < color[middle] || color[middle] < color[small])
            continue;
        const double h = (color[middle] - color[small]) / (color[large] - color[small]);
        const double saturation = std::clamp((1 - color[small] / color[large]) * factor, 0.0, 100.0);
        // The new ratio of the smallest to the largest part. A factor above 1 can push it to 0 or
        // below, which the other branch handles.
        const double m = 1 - saturation;
        Color result;
        if (m > 0) {
            const double part = 1 + h * (1 / m - 1);
            // With large = small / m and middle = small * part, the squared brightness is small²
            // times the sum under the root, so small follows from the brightness alone.
            result[small] = brightness
                / std::sqrt(weights[large] / m / m + weights[middle] * part * part + weights[small]);
            result[large] = result[small] / m;
            result[middle] = result[small] + h * (result[large] - result[small]);
        } else {
            // The smallest part can't go below 0, so it stays there and the other two carry the
            // whole brightness.
            result[large] = std::sqrt(brightness * brightness / (weights[large] + weights[middle] * h * h));
            result[middle] = result[large] * h;
            result[small] = 0;
        }
        return each(result, [](double root) { return limited(root * root); });
    }
    return linear;
}

} // namespace

TEST(FilterChain, Exposure)
{
    for (const double stops : {1.0, -2.5}) {
        // A stop is a factor of two: -2.5 stops multiply by about 0.177. What passes 1 is cut
        // there.
        expectFormula(with({{Value::Exposure, stops}}), [=](const Color &color) {
            return each(color, [=](double c) { return limited(c * std::exp2(stops)); });
        });
    }
}

TEST(FilterChain, BrightnessContrastAndSaturation)
{
    struct Case {
        double brightness, contrast, saturation;
    };
    for (const auto &[brightness, contrast, saturation] :
        {Case{0, 0, 0}, Case{0, 0, 1.7}, Case{0.4, 0, 1}, Case{-0.3, 1, 1}, Case{0.2, -0.6, 0.5}}) {
        // Contrast bends brightness into an S around 0.5, which stays put: at 1 the exponent is
        // 2.5 and 0.25 falls to 0.088. Brightness then adds a share that fades towards white: at
        // 0.4, a value of 0.5 is multiplied by 1 + 0.4 * 0.78 and becomes 0.656.
        const auto bend = [&](double y) {
            const double e = contrast > 0 ? 1.5 * contrast + 1 : 1 + contrast / 1.5;
            y = limited(
                y < 0.5 ? 0.5 * std::pow(2 * y, e) : 1 - 0.5 * std::pow(2 * (1 - std::min(y, 1.0)), e));
            return limited(y * (brightness * std::exp(-4 * y * y * y * 0.5) + 1));
        };
        expectFormula(with({{Value::Brightness, brightness}, {Value::Contrast, contrast},
                          {Value::Saturation, saturation}}),
            [&](Color color) {
                // Without either value the trip through YIQ is left out, as its rounded
                // coefficients would change the colour a little. Saturation comes last, on the
                // bent colour.
                if (brightness != 0 || contrast != 0) {
                    const auto [y, i, q] = toYIQ(color);
                    color = fromYIQ({bend(y), i, q});
                }
                return saturated(color, saturation);
            });
    }
}

TEST(FilterChain, WhiteBalance)
{
    struct Case {
        double temperature, tint;
        Color factors;
    };
    for (const auto &[temperature, tint, factors] :
        {Case{6500, 0, {0.99945, 1, 0.99836}}, Case{4000, 0, {1, 0.6746, 0.3576}},
            Case{10000, 0, {0.5875, 0.7209, 1}}, Case{2000, 0, {1, 0.2524, 0.0227}},
            Case{6500, 100, {0.8034, 1, 0.99836}}, Case{6500, -100, {1, 0.8039, 0.99836}}}) {
        // A white pixel shows the factors themselves. The largest in each row is 1, so white
        // balance only takes light away and clips nothing.
        EXPECT_THAT(filtered(with({{Value::Temperature, temperature}, {Value::Tint, tint}}), {1, 1, 1}),
            testing::Pointwise(testing::DoubleNear(1e-4), factors));
    }
}

// Ends where a part reaches 0 or 1, so that crimson doesn't turn scarlet, nor a sunset yellow.
Color vibrant(const Color &color, double vibrance)
{
    // The factor on the distance from grey runs from 0.5 at -1 over 1 at 0 to 2 at 1.
    const double v = vibrance < 0 ? 0.5 * (vibrance + 1) + 0.5 : vibrance + 1;
    const double grey = 0.299 * color[0] + 0.587 * color[1] + 0.114 * color[2];
    const auto [smallest, largest] = std::ranges::minmax(color);
    // The factor at which the smallest part reaches 0 or the largest reaches 1. For 0.8, 0.4, 0.4
    // the grey is 0.52, and red reaches 1 at 0.48 / 0.28 = 1.71, so a factor of 2 stops there.
    // Equal parts have no such limit and would divide by zero.
    const double most =
        largest > smallest ? std::min(grey / (grey - smallest), (1 - grey) / (largest - grey)) : v;
    return each(color, [=](double c) { return grey + (c - grey) * std::min(v, most); });
}

// The next test has those near skin.
TEST(FilterChain, VibranceChangesAllOtherColors)
{
    for (const double vibrance : {1.0, -1.0}) {
        expectFormula(with({{Value::Vibrance, vibrance}}), [=](const Color &color) {
            const auto [y, i, q] = toYIQ(color);
            // Drawn wide around the skin tones: towards orange, not too purple or green, and not
            // too strong for its brightness. Colours in here are compared with themselves.
            const bool mayBeSkin = i > 0 && std::abs(q) < 0.6 * i && i < 0.72 * y;
            return mayBeSkin ? filtered(with({{Value::Vibrance, vibrance}}), color)
                             : vibrant(color, vibrance);
        });
    }
}

TEST(FilterChain, VibranceSparesSkinOfAllShades)
{
    // The samples are encoded sRGB values, but the chain takes linear light, so they are decoded
    // first.
    const auto linear = [](QRgb rgb) {
        return each({qRed(rgb) / 255.0, qGreen(rgb) / 255.0, qBlue(rgb) / 255.0},
            [](double c) { return c <= 0.04045 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4); });
    };
    const Filters most = with({{Value::Vibrance, 1}});
    for (const QRgb skin : {0xf6ede4, 0xf7ead0, 0xd7bd96, 0xa07e56, 0x825c43, 0x604134, 0x3a312a, 0x292420,
             0xffdbac, 0xe0ac69, 0x8d5524, 0xecbcb4, 0xa1665e, 0x592f2a, 0xc29682, 0x735244}) {
        const Color color = linear(skin);
        EXPECT_THAT(filtered(most, color), testing::Pointwise(testing::DoubleNear(1e-5), color))
            << std::hex << skin;
    }
    // Red, orange, a red flag, a sky, leaves and grass.
    for (const QRgb other : {0xff0000, 0xff8000, 0xb22222, 0x87ceeb, 0x556b2f, 0x3c6e1e}) {
        const Color color = linear(other);
        EXPECT_THAT(filtered(most, color), testing::Pointwise(testing::DoubleNear(1e-5), vibrant(color, 1)))
            << std::hex << other;
    }
}

TEST(FilterChain, HighlightsAndShadows)
{
    struct Case {
        double h, s, k, w;
    };
    for (const auto &[h, s, k, w] : {Case{1, 1, 0, 0}, Case{-1, -0.5, 0, 0}, Case{0, 0, -1, 1},
             Case{0, 0.4, 0.8, -0.7}, Case{0.3, 0, 0, 0}}) {
        const auto bend = [&](double y) {
            // Shadows act below 0.3 and highlights above 0.7, each on its end stretched to about 0
            // to 1. With s = 1 the exponent is 0.5, and 0.075 rises to 0.15. Brightness can come
            // out slightly above 1, where the highlights' power of a negative number would not be
            // a number, hence the maximum with 0.
            if (y < 0.3 && s != 0)
                y = 0.3 * std::pow(3.33 * y, 1 - (s > 0 ? s / 2 : s));
            else if (y > 0.7 && h != 0)
                y = 1 - 0.3 * std::pow(std::max(3.33 - 3.33 * y, 0.0), 1 / (1 - (h > 0 ? 0.6 * h : h)));
            y = limited(y);
            // White bends the upper half and black the lower, on top of the steps above. With w =
            // 1 the exponent is 4 and 0.75 rises to 0.97. The sign of k is turned round, so that
            // positive values lighten: k = -1 takes 0.25 down to 0.125, k = 0.8 lifts it to 0.33.
            const double white = std::clamp(w < 0 ? w / 2 + 1 : 3 * w + 1, 0.5, 4.0);
            if (w != 0 && y > 0.5)
                y = limited(1 - 0.5 * std::pow(2 - 2 * y, white));
            const double black = std::clamp(-k < 0 ? -k / 2 + 1 : -k + 1, 0.5, 2.0);
            return k != 0 && y < 0.5 ? limited(0.5 * std::pow(2 * y, black)) : y;
        };
        expectFormula(
            with({{Value::Highlight, 100 * h}, {Value::Shadow, 100 * s}, {Value::Black, 100 * k},
                {Value::White, 100 * w}}),
            [&](const Color &color) {
                const auto [y, i, q] = toYIQ(color);
                return each(fromYIQ({bend(y), i, q}), limited);
            },
            2e-3); // the slope is infinite at the very ends
    }
}

TEST(FilterChain, Levels)
{
    Filters settings;
    // The handles are given as input and output, in steps of 0 to 255. Red has a narrowed input
    // range, green a narrowed output range with a middle handle far off centre.
    settings.setLevels(Channel::Red, {{50, 128, 200}, {0, 128, 255}});
    settings.setLevels(Channel::Green, {{0, 60, 255}, {20, 128, 128}});
    settings.setLevels(Channel::RGB, {{10, 128, 240}, {0, 128, 255}});
    expectFormula(settings, [&](const Color &color) {
        Color result;
        for (int c = 0; c < 3; ++c) {
            const auto map = [](double value, const Filters::Levels &levels) {
                const auto [in, out] = levels;
                const double v =
                    std::min(std::max(value - in.min / 255, 0.0) / ((in.max - in.min) / 255), 1.0);
                // A middle handle halfway gives a gamma of 1, one further down brightens. For
                // green it is 1 + 0.8 * (127.5 - 60) / 127.5 = 1.42.
                const double half = (in.max - in.min) / 2;
                const double gamma = 1 + 0.8 * (in.min + half - in.mid) / half;
                return out.min / 255 + (out.max - out.min) / 255 * std::pow(v, 1 / gamma);
            };
            // The channel's own levels run first and the common ones on their result. The index
            // relies on red, green and blue following each other from 2 on in Channel.
            result[c] = map(map(color[c], settings.levels(Channel(2 + c))), settings.levels(Channel::RGB));
        }
        return result;
    });
    // The usual handles are half a step beside the middle.
    settings = {};
    settings.setEnabled(Group::Levels, true);
    // With the handle at 128 instead of 127.5 the gamma is 0.9969. It applies twice, once for the
    // channel and once for all: 0.5 becomes 0.4989 and then 0.4978.
    EXPECT_NEAR(filtered(settings, {0.5, 0.5, 0.5})[0], 0.4978, 1e-4);
}

TEST(FilterChain, ToneCurves)
{
    Filters settings;
    // Two points make a straight line, so the formula can write blue as 30 + 170 * value.
    settings.setCurve(Channel::Blue, {{0, 30}, {255, 200}});
    settings.setCurve(Channel::RGB, {{0, 0}, {128, 160}, {255, 255}});
    settings.setCurve(Channel::Luminance, {{0, 0}, {100, 60}, {255, 255}});
    settings.setCurve(Channel::Red, {{7, 7}}); // no curve yet
    // The natural spline from corner to corner through one point is how a beam bends under a single load.
    const auto through = [](double pointX, double pointY, double value) {
        const double x = value * 255;
        const double fromEnd = x < pointX ? x : 255 - x;
        const double side = x < pointX ? pointX : 255 - pointX;
        const double other = 255 - side;
        // How much of the point's lift arrives here: 0 at the end of the curve and 1 at the point,
        // where 255² - other² - side² is 2 * side * other. For the point 128, 160, an input of 64
        // gets 0.689 of the lift of 32 and comes out at 86.
        const double share =
            fromEnd * (255 * 255 - other * other - fromEnd * fromEnd) / (2 * side * side * other);
        return limited((x + (pointY - pointX) * share) / 255);
    };
    expectFormula(settings, [&](const Color &color) {
        // The channels' own curves come first, then the common one, and luminance last, since it
        // works on the lightness of the result.
        const Color own = {color[0], color[1], (30 + 170 * color[2]) / 255};
        const Color all = each(own, [&](double c) { return through(128, 160, c); });
        // The spread is that of the colour the luminance curve receives, not of the input, because
        // the curves before it can narrow or widen it.
        if (spread(all) < pale)
            return filtered(settings, color);
        const auto [h, s, l] = toHSL(all);
        const double light = through(100, 60, l);
        return each(fromHSL({h, keptSaturation(s, l, light), light}), limited);
    });
}

TEST(FilterChain, SelectiveColor)
{
    Filters settings;
    const std::array<Filters::Shift, 8> shifts = {
        {{-80, 20, 10}, {}, {30, -100, 0}, {0, 0, 100}, {}, {100, 50, -50}, {0, 10, 0}, {-20, 0, 20}}};
    for (int i = 0; i < 8; ++i)
        settings.setShift(Family(i), shifts[i]);
    // A hue between two edges blends the shifts of the family at its lower edge and the next one.
    // The bands differ in width, so the position within a band is scaled by that width.
    constexpr double edges[] = {0, 0.0828158, 0.166667, 0.333333, 0.5, 0.666667, 0.749482, 0.833333, 1};
    expectFormula(settings, [&](const Color &color) {
        if (spread(color) < pale)
            return filtered(settings, color);
        const auto [h, s, l] = toHSL(color);
        int band = 0;
        // Stops at the last band, so that a hue of 1 can't read past the edges. That band blends
        // back into the first family, through the remainder by 8 below.
        while (band < 7 && h >= edges[band + 1])
            ++band;
        const double u = limited((h - edges[band]) / (edges[band + 1] - edges[band]));
        const double t = u * u * (3 - 2 * u);
        const Filters::Shift &a = shifts[band];
        const Filters::Shift &b = shifts[(band + 1) % 8];
        const auto mix = [t](double low, double high) { return low + (high - low) * t; };
        // A shift of 100 turns the hue by 0.16. For red at hue 0, a shift of -80 gives -0.128,
        // which the floor below wraps to 0.872.
        const double hue = h + 0.0016 * mix(a.hue, b.hue);
        const double change = 0.5 * mix(a.lightness, b.lightness) / 100;
        // Darkening by 100 halves the lightness. Brightening is held back near white: at 0.9 there
        // is room for 2 * 0.1, and half of it leads to exactly 1, not beyond.
        const double light = l + change * (change > 0 ? std::min(l, 2 * (1 - l)) : l);
        const double saturation = s * (1 + mix(a.saturation, b.saturation) / 100);
        return fromHSL({hue - std::floor(hue), keptSaturation(saturation, l, light), light});
    });
}

TEST(FilterChain, BrightSkinGetsBrighterWithoutBurningOut)
{
    Filters brighter;
    for (const Family family : {Family::Red, Family::Orange, Family::Yellow})
        brighter.setShift(family, {0, 0, 60});
    const Color cheek = filtered(brighter, {0.95, 0.82, 0.72});
    const Color forehead = filtered(brighter, {0.97, 0.88, 0.8});
    EXPECT_GT(cheek[1], 0.86);
    // A remaining spread shows that the cheek still has colour, and the forehead's lead that the
    // two haven't run into the same white.
    EXPECT_GT(spread(cheek), 0.05);
    EXPECT_GT(forehead[1], cheek[1] + 0.01);
}

TEST(FilterChain, WhiteStaysWhiteAndBlackStaysBlackWhenTheirLightChanges)
{
    Filters darkBlue;
    darkBlue.setShift(Family::Blue, {0, 0, -100});
    Filters darkRed; // where the hue of grey is
    darkRed.setShift(Family::Red, {0, 0, -100});
    Filters dim;
    dim.setCurve(Channel::Luminance, {{0, 0}, {128, 70}, {255, 200}});
    Filters faded;
    faded.setCurve(Channel::Luminance, {{0, 40}, {255, 255}});

    const Color cloud = {0.94, 0.96, 0.99};
    const Color snow = {1, 1, 1};
    // Nearly black, yet fully saturated in HSL, as its smallest part is 0. Lifted by the faded
    // curve with that saturation kept, it would turn into a red with a spread of about 0.3.
    const Color night = {0.012, 0.004, 0};
    // Near grey, tiny differences decide the hue and the saturation says little. Neither may bring
    // out a tint when the lightness changes, whichever way it goes.
    for (const Filters &settings : {darkBlue, darkRed, dim, faded}) {
        for (const Color &color : {cloud, snow, night})
            EXPECT_LT(spread(filtered(settings, color)), 0.07) << testing::PrintToString(color);
    }
    // Grey counts as hue 0, so white falls into the red family and must still not darken at all.
    EXPECT_THAT(filtered(darkRed, snow), testing::Each(1));
    // A blue sky does get darker.
    EXPECT_LT(filtered(darkBlue, {0.3, 0.5, 0.8})[2], 0.6);
}

TEST(FilterChain, BlackAndWhiteAndSepia)
{
    expectFormula(
        with({{Value::BWRed, 100}, {Value::BWGreen, 100}, {Value::BWBlue, -20}}), [](const Color &color) {
            // The values are weights in hundredths and the sum isn't clipped: white comes out at
            // 1.8 and pure blue at -0.2.
            const double grey = color[0] + color[1] - 0.2 * color[2];
            return Color{grey, grey, grey};
        });
    expectFormula(with({{Value::SepiaIntensity, 0}}), [](const Color &color) { return color; });
    const Color brown = filtered(with({{Value::SepiaIntensity, 1}}), {0.5, 0.5, 0.5});
    EXPECT_GT(brown[0], brown[1]);
    EXPECT_GT(brown[1], brown[2]);
}

TEST(FilterChain, Vignette)
{
    const Filters settings = with({{Value::VignetteAmount, 80}, {Value::VignetteRadius, 50}});
    const QSize size(200, 100);
    for (const QPoint place :
        {QPoint(0, 0), QPoint(100, 50), QPoint(190, 50), QPoint(100, 95), QPoint(170, 80)}) {
        // The distance from the centre is measured at the pixel's centre and in half widths and
        // half heights, so it is 1 at the middle of each side and about 1.41 in the corners.
        const double d = std::hypot((place.x() + 0.5 - 100) / 100, (place.y() + 0.5 - 50) / 50);
        const double u = limited((d - 0.65) / 0.5);
        // The darkening sets in at 0.65 and is complete 0.5 further out. At 190, 50 the distance
        // is 0.905 and u is 0.51, so 0.6 drops to about 0.353.
        const double expected = 0.6 * (1 - u * u * (3 - 2 * u) * 0.8);
        EXPECT_NEAR(filtered(settings, {0.6, 0.6, 0.6}, place, size)[1], expected, 1e-5);
    }
    // Without a feather the transition has no width to divide by. The corner must still be fully
    // black and the centre untouched.
    const Filters hard = with({{Value::VignetteAmount, 100}, {Value::VignetteFeather, 0}});
    EXPECT_EQ(filtered(hard, {1, 1, 1}, {0, 0}, size)[0], 0);
    EXPECT_EQ(filtered(hard, {1, 1, 1}, {100, 50}, size)[0], 1);
}

TEST(FilterChain, FilmGrainLeavesThePictureVisible)
{
    // As strong as it is when the user first switches it on.
    const Filters settings = with({{Value::FilmGrainIntensity, 0.8}, {Value::FilmGrainSize, 0.8}});
    // The root of the mean square, so that lighter and darker grains don't cancel out. The 900
    // samples stand 7 pixels apart, which spreads them over many places in the grain.
    const auto noise = [&](double tone) {
        double sum = 0;
        for (int i = 0; i < 900; ++i)
            sum += std::pow(filtered(settings, {tone, tone, tone}, {i % 30 * 7, i / 30 * 7})[0] - tone, 2);
        return std::sqrt(sum / 900);
    };
    EXPECT_NEAR(noise(0.5), 0.045, 0.01);
    EXPECT_LT(noise(0.97), noise(0.5) / 2); // clouds
    EXPECT_LT(noise(0.03), noise(0.5) / 2); // night
}

TEST(FilterChain, RunsWhatIsSwitchedOnAsFarAsAsked)
{
    Filters all = with(
        {{Value::Temperature, 4000}, {Value::Exposure, 1}, {Value::Contrast, 0.3}, {Value::Vibrance, 0.5},
            {Value::Highlight, -60}, {Value::Shadow, 60}, {Value::White, 30}, {Value::BWRed, 70},
            {Value::SepiaIntensity, 0.8}, {Value::VignetteAmount, 50}, {Value::FilmGrainIntensity, 0.5}});
    all.setLevels(Channel::RGB, {{10, 100, 250}, {0, 128, 255}});
    all.setCurve(Channel::RGB, {{0, 0}, {128, 160}, {255, 255}});
    for (int family = 0; family < Filters::ColorFamilyCount; ++family)
        all.setShift(Family(family), {40, -30, 20});
    // The order in which the filters have to run. The first four entries depend on the Basic
    // group, so a case without it starts at 4; the numbers in the cases below are positions in
    // this list.
    const Group order[] = {Group::WB, Group::Exposure, Group::ColorControls, Group::Vibrance,
        Group::HighlightShadow, Group::Levels, Group::ToneCurve, Group::SelectiveColor, Group::BW,
        Group::Sepia, Group::Vignette, Group::FilmGrain};

    struct Case {
        FilterKind kind;
        bool hasBasic;
        int first, end; // in the order
    };
    for (const auto &[kind, hasBasic, first, end] : {Case{FilterKind::Full, true, 0, 12},
             Case{FilterKind::Full, false, 4, 12}, Case{FilterKind::BeforeLevels, true, 0, 5},
             Case{FilterKind::BeforeCurve, true, 0, 6}, Case{FilterKind::Unadjusted, true, 0, 0}}) {
        for (const Color &color : {Color{0.6, 0.3, 0.1}, Color{0.03, 0.06, 0.2}, Color{0.3, 0.8, 0.9}}) {
            Color expected = color;
            for (int step = first; step < end; ++step) {
                Filters one = all;
                for (const Group group : order)
                    one.setEnabled(group, group == order[step]);
                // The result of one filter is the input of the next. Size and place stay the same
                // throughout, or vignette and grain would differ from those in the single run
                // below.
                expected = filtered(one, expected);
            }
            Filters settings = all;
            settings.setEnabled(Group::Basic, hasBasic);
            // Settings that are present but switched off, or that lie beyond the asked kind, must
            // leave no trace. For Unadjusted no step runs, and the colour itself is expected.
            EXPECT_THAT(filtered(settings, color, {}, {100, 80}, kind),
                testing::Pointwise(testing::DoubleNear(1e-6), expected))
                << first << " to " << end;
        }
    }
}

TEST(IVSplineCurve, RunsSmoothlyThroughItsPointsAndFlatBeyond)
{
    const IVSplineCurve curve({{64, 10}, {128, 200}, {192, 250}});
    // Outside its first and last points the curve holds their values and doesn't carry on along
    // its slope.
    EXPECT_EQ(curve.at(0), 10);
    EXPECT_NEAR(curve.at(128), 200, 1e-9);
    EXPECT_EQ(curve.at(255), 250);
    // The bend of a natural spline through three points, worked out by hand.
    const double bend = 3 * (50.0 / 64 - 190.0 / 64) / 128;
    // Halfway through the first part, the straight line is at 105 and the bend adds 0.0513 * 256 =
    // 13.125, which makes 118.125.
    EXPECT_NEAR(curve.at(96), 105 - bend * 64 * 64 / 16, 1e-9);
    // The steep start carries a natural spline far above 255 behind the second point, so at() has
    // to limit what it returns.
    const IVSplineCurve steep({{0, 0}, {10, 250}, {255, 255}});
    for (int x = 0; x <= 255; ++x)
        EXPECT_LE(steep.at(x), 255);
}
