/*
 * Names the image properties by string keys, and defines value types for those that need both an
 * order and a text. Each type keeps plain numbers, which the defaulted comparison sorts by, and
 * makes its text only when toString() is called.
 */
#pragma once

#include <QMetaType>
#include <QSize>
#include <QString>

// The keys of facts that are no metadata.
inline constexpr char IVImageFileSizePropKey[] = "IVImageFileSizePropKey";
inline constexpr char IVImageFileDatePropKey[] = "IVImageFileDatePropKey";
inline constexpr char IVImageFileRatingPropKey[] = "IVImageFileRatingPropKey";
inline constexpr char IVImageFlaggedPropKey[] = "IVImageFlaggedPropKey";
inline constexpr char IVImagePixelSizePropKey[] = "IVImagePixelSizePropKey";
inline constexpr char IVImagePixelSizeLitePropKey[] = "IVImagePixelSizeLitePropKey";
inline constexpr char IVImagePixelAspectRatioPropKey[] = "IVImagePixelAspectRatioPropKey";
inline constexpr char IVImageMegaPixelPropKey[] = "IVImageMegaPixelPropKey";
inline constexpr char IVImageImageOrientationPropKey[] = "IVImageImageOrientationPropKey";
inline constexpr char IVImageColorSpaceNamePropKey[] = "IVImageColorSpaceNamePropKey";
inline constexpr char IVImageColorProfileNamePropKey[] = "IVImageColorProfileNamePropKey";
inline constexpr char IVImageAperturePropKey[] = "IVImageAperturePropKey"; // "2.8"

// These stand in a QVariant that sorts by the numbers and answers toString().

// "6000 x 4000 pixels", or "6000 x 4000" in the short form.
struct IVImageSize {
    int width = 0;
    int height = 0;
    bool isLite = false;

    QString toString() const;
    // Compares width, then height, then isLite, so the long and the short form of one size aren't
    // equal.
    auto operator<=>(const IVImageSize &) const = default;
};

// "3 x 2"
struct IVPixelAspectRatio {
    int width = 0;
    int height = 0;

    // An upright size gives an upright ratio, such as 2 x 3; an empty one gives zeros.
    static IVPixelAspectRatio pixelAspectRatioWithSize(QSize size);
    QString toString() const;
    // Sorts by width before height, not by the quotient: 3 x 2 comes before 4 x 3, though it is
    // the wider shape.
    auto operator<=>(const IVPixelAspectRatio &) const = default;
};

// "24.0 Mpx"
struct IVImageMpx {
    qint64 pixels = 0;

    QString toString() const;
    auto operator<=>(const IVImageMpx &) const = default;
};

// QVariant can hold these types by this, which has to stand outside any namespace and after the
// full definitions.
Q_DECLARE_METATYPE(IVImageSize)
Q_DECLARE_METATYPE(IVPixelAspectRatio)
Q_DECLARE_METATYPE(IVImageMpx)
