#pragma once

#include "FileCost.h"
#include "FileNameKey.h"
#include "IVImage.h"

#include <limits>

enum class SortKey {
    Name,
    FileDate,
    ExifDate, // of the file, where the picture knows none
    Size,
    Type,
    Rating,
    Label,
    Tags,
    Keywords,
    Flag,
    PixelSize,
    AspectRatio,
    FNumber,
    ExposureTime,
    ExposureBias,
    ISO,
    FocalLength,
    Model,
    Latitude,
    Longitude,
    Manual, // as the user put them; new ones come last
    Shuffle,
};

struct SortOrder {
    SortKey key = SortKey::Name;
    bool ascending = true;
    bool operator==(const SortOrder &) const = default;
    FileCost cost() const;
};

// An image with what decides its place in an order.
struct PlacedImage {
    // May read the file, unless an estimate will do.
    PlacedImage(const std::shared_ptr<IVImage> &image, const SortOrder &order, bool isEstimate);

    std::shared_ptr<IVImage> image;
    double number = std::numeric_limits<double>::lowest();
    std::string text;
    FileNameKey name;
    bool isMatch = true; // the filter lets it through
    bool isEstimate;
};
using PlacedImages = QList<std::shared_ptr<const PlacedImage>>; // quick to sort and merge

// The strict order of placed images. Equal ones follow each other by name.
struct ComesBefore {
    bool ascending = true;
    bool operator()(
        const std::shared_ptr<const PlacedImage> &a, const std::shared_ptr<const PlacedImage> &b) const;
};
