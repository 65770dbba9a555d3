#pragma once

#include <array>

// Every attribute that the program keeps with a picture. All are property lists.
namespace AttributeNames {

inline constexpr const char *orientation = "org.vosk.vosk.ExifOrientation";
inline constexpr const char *crop = "org.vosk.vosk.Crop";
inline constexpr const char *iptc = "org.vosk.vosk.IPTC";
inline constexpr const char *location = "kMDItemVoskGeoTag";
inline constexpr const char *adjustments = "kMDItemVoskFiltersTag";
inline constexpr const char *flag = "com.apple.metadata:kMDItemVoskFlagTag";
inline constexpr const char *rating = "com.apple.metadata:kMDItemStarRating";
inline constexpr const char *keywords = "com.apple.metadata:kMDItemOMUserTags";
inline constexpr const char *colorTags = "com.apple.metadata:_kMDItemUserTags";

inline constexpr std::array all{
    orientation, crop, iptc, location, adjustments, flag, rating, keywords, colorTags};

// Stands only in "._name", and tells for which picture that was written.
inline constexpr const char *picture = "org.vosk.vosk.Picture";

} // namespace AttributeNames
