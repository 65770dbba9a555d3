/*
 * Builds ICC profiles from colour code numbers or from measured primaries and a gamma. Codes are
 * looked up in two tables, one of primaries with their white and one of transfer curves, and
 * unknown codes fall back to the first row. Both ways end in makeProfile, which has Little CMS
 * build the profile and then fixes its date. The variants for sRGB return null instead of a
 * profile.
 */
#include "CodedColors.h"

#include "Handle.h"
#include "transferCurves.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <string>
#include <vector>

#include <lcms2.h>

namespace KXImageIO {

namespace {

struct Gamut {
    int code;
    const char *name;
    cmsCIExyYTRIPLE primaries;
    cmsCIExyY white = {0.3127, 0.3290, 1};
};

constexpr cmsCIExyYTRIPLE p3Primaries{{0.680, 0.320, 1}, {0.265, 0.690, 1}, {0.150, 0.060, 1}};
constexpr cmsCIExyYTRIPLE smptePrimaries{{0.630, 0.340, 1}, {0.310, 0.595, 1}, {0.155, 0.070, 1}};
// sRGB has to stay first: rowOrFirst falls back to it, and MeasuredColors compares with gamuts[0].
constexpr Gamut gamuts[] = {
    {CodedColors::BT709, "sRGB", {{0.640, 0.330, 1}, {0.300, 0.600, 1}, {0.150, 0.060, 1}}},
    {5, "BT.601 PAL", {{0.640, 0.330, 1}, {0.290, 0.600, 1}, {0.150, 0.060, 1}}},
    {6, "BT.601 NTSC", smptePrimaries},
    {7, "SMPTE 240", smptePrimaries},
    {CodedColors::BT2020, "BT.2020", {{0.708, 0.292, 1}, {0.170, 0.797, 1}, {0.131, 0.046, 1}}},
    {CodedColors::CinemaP3, "DCI-P3", p3Primaries, {0.314, 0.351, 1}},
    {CodedColors::DisplayP3, "Display P3", p3Primaries},
};

// The function turns a signal from 0 to 1 into light from 0 to 1, which tabulated() scales to 16
// bits.
struct TransferCurve {
    int code;
    const char *suffix;
    double (*light)(double signal);
};

// The curves of television are missing on purpose: still pictures that name them were made for sRGB's.
constexpr TransferCurve transferCurves[] = {
    {CodedColors::SRGB, "", decodedSRGB},
    {4, " Gamma 2.2", [](double signal) { return std::pow(signal, 2.2); }},
    {5, " Gamma 2.8", [](double signal) { return std::pow(signal, 2.8); }},
    {CodedColors::Linear, " Linear", [](double signal) { return signal; }},
    {CodedColors::PQ, " PQ", lightOfPQ},
    {17, " Gamma 2.6", [](double signal) { return std::pow(signal, 2.6); }},
    {CodedColors::HLG, " HLG", lightOfHLG},
};

// Code 2 is in neither table, so it gives the sRGB row.
template <typename Row, size_t count> const Row &rowOrFirst(const Row (&rows)[count], int code)
{
    const Row *row = std::ranges::find(rows, code, &Row::code);
    return row == std::end(rows) ? rows[0] : *row;
}

Handle<cmsToneCurve, cmsFreeToneCurve> tabulated(const TransferCurve &curve)
{
    // Makes 1024 entries, both ends included. For the linear curve, entry 1 is 65535 / 1023,
    // rounded to 64.
    constexpr int steps = 1023;
    std::vector<uint16_t> table;
    for (int i = 0; i <= steps; ++i)
        table.push_back(uint16_t(std::lround(curve.light(double(i) / steps) * 65535)));
    return Handle<cmsToneCurve, cmsFreeToneCurve>(
        cmsBuildTabulatedToneCurve16(nullptr, cmsUInt32Number(table.size()), table.data()));
}

// None when no light could be so.
std::shared_ptr<const ICCProfile> makeProfile(
    const cmsCIExyY &white, const cmsCIExyYTRIPLE &primaries, cmsToneCurve *curve, const std::string &name)
{
    cmsToneCurve *const curves[] = {curve, curve, curve};
    const Handle<void, cmsCloseProfile> made(cmsCreateRGBProfile(&white, &primaries, curves));
    const Handle<cmsMLU, cmsMLUfree> description(cmsMLUalloc(nullptr, 1));
    cmsMLUsetASCII(description.get(), "en", "US", name.c_str());

    // The first call without a buffer only tells the size; the second one writes the bytes.
    cmsUInt32Number size = 0;
    if (!made || !cmsWriteTag(made.get(), cmsSigProfileDescriptionTag, description.get())
        || !cmsSaveProfileToMem(made.get(), nullptr, &size))
        return {};
    const auto bytes = std::make_shared<ICCProfile>(size);
    cmsSaveProfileToMem(made.get(), bytes->data(), &size);
    fixDate(*bytes);
    return bytes;
}

} // namespace

void fixDate(std::span<uint8_t> profile)
{
    // The date in an ICC header is six big-endian numbers of 16 bits, so the profile must have at
    // least 36 bytes.
    constexpr int dateOffset = 24;
    constexpr uint8_t date[] = {2020 >> 8, 2020 & 255, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0};
    std::ranges::copy(date, profile.begin() + dateOffset);
}

std::shared_ptr<const ICCProfile> CodedColors::profile() const
{
    const Gamut &gamut = rowOrFirst(gamuts, primaries);
    const TransferCurve &curve = rowOrFirst(transferCurves, transfer);
    // The temporary curve lives until the end of this statement, which is as long as makeProfile
    // needs the bare pointer.
    const auto profile = makeProfile(
        gamut.white, gamut.primaries, tabulated(curve).get(), std::string(gamut.name) + curve.suffix);
    if (!profile)
        throw std::bad_alloc();
    return profile;
}

std::shared_ptr<const ICCProfile> CodedColors::profileUnlessSRGB() const
{
    // Compares the rows found, not the numbers given, so that unknown codes count as sRGB too.
    const bool isSRGB =
        rowOrFirst(gamuts, primaries).code == BT709 && rowOrFirst(transferCurves, transfer).code == SRGB;
    return isSRGB ? nullptr : profile();
}

std::shared_ptr<const ICCProfile> MeasuredColors::profileUnlessSRGB() const
{
    constexpr double tolerance = 0.005;
    const Gamut &sRGB = gamuts[0];
    const auto isAt = [](const Place &place, const cmsCIExyY &other) {
        return std::hypot(place.x - other.x, place.y - other.y) < tolerance;
    };
    // A gamma of 0 or less is turned away before 1 / gamma is formed. With sRGB's white and
    // primaries, gamma isn't looked at.
    if (gamma <= 0
        || (isAt(white, sRGB.white) && isAt(red, sRGB.primaries.Red) && isAt(green, sRGB.primaries.Green)
            && isAt(blue, sRGB.primaries.Blue)))
        return {};
    const auto at = [](const Place &place) { return cmsCIExyY{place.x, place.y, 1}; };
    // Whoever tells the exponent of ordinary screens means their curve.
    const bool isUsual = std::abs(gamma - 1 / 2.2) < tolerance;
    // 0.45455 lies within the tolerance and gets sRGB's curve, while 0.5 gives a plain exponent of
    // 2. release() gives up the table's ownership, so that one handle frees either curve.
    const Handle<cmsToneCurve, cmsFreeToneCurve> curve(
        isUsual ? tabulated(transferCurves[0]).release() : cmsBuildGamma(nullptr, 1 / gamma));
    return makeProfile(at(white), {at(red), at(green), at(blue)}, curve.get(), "RGB");
}

} // namespace KXImageIO
