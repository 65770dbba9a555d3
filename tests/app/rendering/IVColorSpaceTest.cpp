#include "IVColorSpace.h"

#include "ColorTransform.h"
#include "LayerFormat.h"
#include "PixelSpan.h"
#include "sRGB.h"
#include "support.h"

#include <cmath>

#include <QDate>
#include <QtEndian>

namespace {

using Color = std::array<float, 4>;

PixelSpan spanOf(const Color &color)
{
    PixelSpan span;
    span.count = 1;
    span.red[0] = color[0];
    span.green[0] = color[1];
    span.blue[0] = color[2];
    span.alpha[0] = color[3];
    return span;
}

Color colorOf(const PixelSpan &span)
{
    return {span.red[0], span.green[0], span.blue[0], span.alpha[0]};
}

Color toSRGB(const IVColorSpace &space, const Color &color)
{
    PixelSpan span = spanOf(color);
    space.toLinear(span);
    encodeSRGB(span);
    return colorOf(span);
}

Color fromSRGB(const IVColorSpace &space, const Color &color)
{
    PixelSpan span = spanOf(color);
    space.fromSRGB(span);
    return colorOf(span);
}

// From the samples of Adobe RGB to Lab, or back, as calibrators write it.
void writeTable(cmsHPROFILE profile, cmsTagSignature tag, cmsHTRANSFORM way)
{
    cmsStage *const colors = cmsStageAllocCLut16bit(nullptr, 33, 3, 3, nullptr);
    cmsStageSampleCLut16bit(
        colors,
        [](const cmsUInt16Number *from, cmsUInt16Number *to, void *way) {
            cmsDoTransform(way, from, to, 1);
            return 1;
        },
        way, 0);
    cmsPipeline *const table = cmsPipelineAlloc(nullptr, 3, 3);
    for (cmsStage *stage :
        {cmsStageAllocToneCurves(nullptr, 3, nullptr), colors, cmsStageAllocToneCurves(nullptr, 3, nullptr)})
        cmsPipelineInsertStage(table, cmsAT_END, stage);
    cmsWriteTag(profile, tag, table);
    cmsPipelineFree(table);
    cmsDeleteTransform(way);
}

QByteArray adobeRGBWithTables()
{
    const QByteArray &adobe = IVColorSpace::adobeRGB1998()->profile();
    const Profile plain(cmsOpenProfileFromMem(adobe.constData(), cmsUInt32Number(adobe.size())));
    const Profile lab(cmsCreateLab4Profile(nullptr));
    const Profile profile(cmsOpenProfileFromMem(adobe.constData(), cmsUInt32Number(adobe.size())));
    cmsSetPCS(profile.get(), cmsSigLabData);
    const auto way = [](const Profile &from, int fromFormat, const Profile &to, int toFormat) {
        return cmsCreateTransform(from.get(), cmsUInt32Number(fromFormat), to.get(),
            cmsUInt32Number(toFormat), INTENT_RELATIVE_COLORIMETRIC, 0);
    };
    writeTable(profile.get(), cmsSigAToB0Tag, way(plain, TYPE_RGB_16, lab, TYPE_Lab_16));
    writeTable(profile.get(), cmsSigBToA0Tag, way(lab, TYPE_Lab_16, plain, TYPE_RGB_16));
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile.get(), nullptr, &size);
    QByteArray bytes(size, Qt::Uninitialized);
    cmsSaveProfileToMem(profile.get(), bytes.data(), &size);
    return bytes;
}

testing::Matcher<Color> isNear(const Color &color, float tolerance = 0.002f)
{
    return testing::Pointwise(testing::FloatNear(tolerance), color);
}

} // namespace

TEST(IVColorSpace, CodesSRGBAsItsStandardSays)
{
    for (double value = -0.2; value < 1.3; value += 0.01) {
        PixelSpan span = spanOf({float(value), 0, 0, 1});
        encodeSRGB(span);
        EXPECT_NEAR(span.red[0], encodedSRGB(value), 2e-6);
        decodeSRGB(span);
        EXPECT_NEAR(span.red[0], value, 3e-6);
    }
    EXPECT_NEAR(encodedSRGB(0.5), 0.735357, 1e-6);
}

// Files with one in them would differ otherwise.
TEST(IVColorSpace, MakesTheSameProfileOnAnyDay)
{
    constexpr int yearOffset = 24;
    const QByteArray &profile = IVColorSpace::sRGB()->profile();
    EXPECT_NE(qFromBigEndian<quint16>(profile.constData() + yearOffset), QDate::currentDate().year());
}

TEST(IVColorSpace, KeepsColorsThatSRGBCannotHold)
{
    // Adobe RGB's green lies outside of sRGB; its red and blue are those of sRGB.
    const Color green = toSRGB(*IVColorSpace::adobeRGB1998(), {0, 1, 0, 1});
    EXPECT_LT(green[0], -0.5f);
    EXPECT_THAT(fromSRGB(*IVColorSpace::adobeRGB1998(), green), isNear({0, 1, 0, 1}));
    EXPECT_THAT(
        toSRGB(*IVColorSpace::adobeRGB1998(), {0.5f, 0.5f, 0.5f, 1}), isNear({0.5038f, 0.5038f, 0.5038f, 1}));
}

// Many monitors have such a profile, and some pictures.
TEST(IVColorSpace, KeepsThemOnTheWayThroughTables)
{
    const auto tables = IVColorSpace::profileWithData(adobeRGBWithTables());
    ASSERT_TRUE(tables);
    ASSERT_FALSE(*tables == *IVColorSpace::adobeRGB1998());
    struct Case {
        Color color;
        float tolerance = 0.02f;
    };
    // Between the steps of a table, its corners are round.
    for (const auto &[color, tolerance] : {Case{{0, 1, 0, 1}, 0.1f}, Case{{0.2f, 0.9f, 0.3f, 1}},
             Case{{0.5f, 0.5f, 0.5f, 1}}, Case{{1, 1, 1, 1}}}) {
        const Color seen = toSRGB(*IVColorSpace::adobeRGB1998(), color);
        EXPECT_THAT(toSRGB(*tables, color), isNear(seen, tolerance));
        EXPECT_THAT(fromSRGB(*tables, seen), isNear(color, tolerance));
        PixelSpan span = spanOf(seen);
        tables->proof(span);
        EXPECT_THAT(colorOf(span), isNear(seen, tolerance));
    }
}

TEST(IVColorSpace, ReadsInksGreyAndLab)
{
    const Color white = toSRGB(*IVColorSpace::genericCMYK(), {0, 0, 0, 0});
    EXPECT_THAT(white, isNear({1, 1, 1, 1}, 0.02f));
    const Color cyan = toSRGB(*IVColorSpace::genericCMYK(), {1, 0, 0, 0});
    EXPECT_LT(cyan[0], 0.3f);
    EXPECT_GT(cyan[2], 0.7f);
    EXPECT_THAT(
        toSRGB(*IVColorSpace::genericGray(), {0.5f, 0.5f, 0.5f, 1}), isNear({0.5038f, 0.5038f, 0.5038f, 1}));
    // L 50, a and b 0.
    EXPECT_THAT(toSRGB(*IVColorSpace::genericLAB(), {0.5f, 128 / 255.0f, 128 / 255.0f, 1}),
        isNear({0.4663f, 0.4663f, 0.4663f, 1}));
}

TEST(IVColorSpace, CountsDamagedProfilesAsNone)
{
    const QByteArray whole = IVColorSpace::genericCMYK()->profile();
    ASSERT_FALSE(whole.isEmpty());
    EXPECT_TRUE(IVColorSpace::profileWithData(whole));
    EXPECT_FALSE(IVColorSpace::profileWithData({}));
    EXPECT_FALSE(IVColorSpace::profileWithData("no profile"));
    EXPECT_FALSE(IVColorSpace::profileWithData(whole.left(whole.size() / 8)));
    QByteArray overwritten = whole;
    std::fill(overwritten.begin() + 400, overwritten.end(), '\xff');
    EXPECT_FALSE(IVColorSpace::profileWithData(overwritten));
}

TEST(IVColorSpace, UsesAProfileThatFitsItsLayer)
{
    const auto profile = [](const IVColorSpace::Pointer &space) {
        return std::make_shared<const KXImageIO::ICCProfile>(
            space->profile().begin(), space->profile().end());
    };
    KXImageIO::LayerFormat format{.colorModel = KXImageIO::ColorModel::RGB};
    EXPECT_EQ(IVColorSpace::ofLayer(format, IVColorSpace::adobeRGB1998()), IVColorSpace::adobeRGB1998());
    format.profile = profile(IVColorSpace::adobeRGB1998());
    EXPECT_EQ(*IVColorSpace::ofLayer(format), *IVColorSpace::adobeRGB1998());
    format.colorModel = KXImageIO::ColorModel::CMYK;
    EXPECT_EQ(IVColorSpace::ofLayer(format), IVColorSpace::genericCMYK());
    format.colorModel = KXImageIO::ColorModel::RGB;
    format.profile = profile(IVColorSpace::genericCMYK());
    EXPECT_EQ(IVColorSpace::ofLayer(format), IVColorSpace::sRGB());
}

TEST(IVColorSpace, ProofsWithinWhatTheDeviceShows)
{
    PixelSpan span = spanOf({0, 0, 1, 1});
    IVColorSpace::genericCMYK()->proof(span);
    EXPECT_GT(span.red[0] + span.green[0], 0.2f); // no ink is that blue
    span = spanOf({0.3f, 0.6f, 0.9f, 0.5f});
    IVColorSpace::adobeRGB1998()->proof(span);
    EXPECT_THAT(colorOf(span), isNear({0.3f, 0.6f, 0.9f, 0.5f}, 0.004f));
}

TEST(IVColorSpace, ListsInstalledProfilesOfDevices)
{
    const std::vector<IVColorSpace::Pointer> spaces =
        IVColorSpace::arrayOfAllProfiles(IVColorSpace::Model::CMYK);
    ASSERT_FALSE(spaces.empty());
    for (const IVColorSpace::Pointer &space : spaces) {
        EXPECT_TRUE(space->isCMYK());
        EXPECT_FALSE(space->description().isEmpty());
    }
}
