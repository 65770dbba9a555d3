#pragma once

#include "LayerFormat.h"

#include <cstdint>
#include <memory>
#include <span>

namespace KXImageIO {

// Colours as HEIF, AVIF and JPEG XL tell them: by the numbers of ITU-T H.273. Unknown ones mean sRGB's.
struct CodedColors {
    enum Primaries { BT709 = 1, BT2020 = 9, CinemaP3 = 11, DisplayP3 = 12 };
    enum Transfer { Linear = 8, SRGB = 13, PQ = 16, HLG = 18 };

    int primaries = BT709;
    int transfer = SRGB;

    // High dynamic range is fitted to an ordinary screen: the white of paper is nearly the screen's, and
    // brighter light shares the rest.
    std::shared_ptr<const ICCProfile> profile() const;
    // None for sRGB, which a picture without a profile is taken for.
    std::shared_ptr<const ICCProfile> profileUnlessSRGB() const;
};

// Colours as PNG tells them without a profile.
struct MeasuredColors {
    // Where they lie in CIE's diagram.
    struct Place {
        double x;
        double y;
    };
    Place white, red, green, blue;
    double gamma; // of the samples: 0.45455 for most screens

    // None for sRGB's primaries, and for what no colours could have.
    std::shared_ptr<const ICCProfile> profileUnlessSRGB() const;
};

// A profile that was just made tells when. With this, the same colours give the same bytes on any day.
void fixDate(std::span<uint8_t> profile);

} // namespace KXImageIO
