#include "TagItemDef.h"

#include "ImageProperties.h"

namespace {

using enum TagItemDef::Listing;
using enum TagItem::Kind;

constexpr TagItemDef exifTags[] = {
    {"ApertureValue", Always, Fact, IVImageAperturePropKey, "f/%1"},
    {"ExposureTime", Always, Fact, nullptr, "%1 s"},
    {"ExposureBiasValue", Always, Fact, nullptr, "%1 EV"},
    {"ExposureProgram"},
    {"FocalLength", Always, Text},
    {"FocalLenIn35mmFilm", Always, Text},
    {"ISOSpeedRatings"},
    {"ShutterSpeedValue", IfPresent, Fact, nullptr, "%1 s"},
    {"Flash"},
    {"FlashEnergy"},
    {"MeteringMode"},
    {"WhiteBalance"},
    {"SensingMethod"},
    {"ColorSpace"},
    {"FileSource", IfPresent},
    {"DateTimeOriginal"},
    {"DateTimeDigitized"},
    {"SubsecTime", Hidden},
    {"SubsecTimeOriginal", Hidden},
    {"SubsecTimeDigitized", Hidden},
    {"FNumber", Hidden},
    {"UserComment", Hidden}, // among the main facts
    {"MaxApertureValue", Always, Fact, nullptr, "f/%1"},
    {"Contrast"},
    {"Saturation"},
    {"Sharpness"},
    {"GainControl"},
    {"SceneCaptureType"},
    {"ImageUniqueID", IfPresent},
};

constexpr TagItemDef iptcTags[] = {
    {"By-line", Always, Text},
    {"By-lineTitle", Always, Text},
    {"CiAdrExtadr", Always, Text},
    {"Headline", Always, Text},
    {"Caption-Abstract", Always, Text},
    {"Keywords", Hidden}, // among the main facts
    {"SubjectReference", Always, Text},
    {"Writer-Editor", Always, Text},
    {"Contact", Always, Text},
    {"CiTelWork", Always, Text},
    {"CiEmailWork", Always, Text},
    {"CiUrlWork", Always, Text},
    {"DateCreated", Always, DateAndTime},
    {"TimeCreated", Hidden},
    {"ObjectAttributeReference", Always, Text},
    {"Scene", Always, Text},
    {"SubLocation", Always, Text},
    {"City", Always, Text},
    {"Province-State", Always, Text},
    {"Country-PrimaryLocationName", Always, Text},
    {"Country-PrimaryLocationCode", Always, Text},
    {"ObjectName", Always, Text},
    {"OriginalTransmissionReference", Always, Text},
    {"SpecialInstructions", Always, Text},
    {"Credit", Always, Text},
    {"Source", Always, Text},
    {"CopyrightNotice", Always, Text},
    {"Urgency", Always, Text},
    {"Category", Always, Text},
    {"SupplementalCategory", Always, Text},
    {"RightsUsageTerms", Always, Text},
    {"LanguageIdentifier", IfPresent, Text},
    {"DateSent", IfPresent, Date},
    {"DigitalCreationDate", IfPresent, DateAndTime},
    {"DigitalCreationTime", Hidden},
    {"ReleaseDate", IfPresent, DateAndTime},
    {"ReleaseTime", Hidden},
    {"ExpirationDate", IfPresent, DateAndTime},
    {"ExpirationTime", Hidden},
    {"ObjectTypeReference", IfPresent, Text},
    {"EditStatus", IfPresent, Text},
    {"EditorialUpdate", IfPresent, Text},
    {"FixtureIdentifier", IfPresent, Text},
    {"ContentLocationCode", IfPresent, Text},
    {"ContentLocationName", IfPresent, Text},
    {"ActionAdvised", IfPresent, Text},
    {"ReferenceService", IfPresent, Text},
    {"ReferenceDate", IfPresent, Date},
    {"ReferenceNumber", IfPresent, Text},
    {"OriginatingProgram", IfPresent, Text},
    {"ProgramVersion", IfPresent, Text},
    {"ObjectCycle", IfPresent, Text},
    {"ImageType", IfPresent, Text},
};

// The coordinates' texts tell the hemispheres.
constexpr TagItemDef gpsTags[] = {
    {"GPSLatitude"},
    {"GPSLatitudeRef", Hidden},
    {"GPSLongitude"},
    {"GPSLongitudeRef", Hidden},
};

} // namespace

std::span<const TagItemDef> exifTagList()
{
    return exifTags;
}

std::span<const TagItemDef> iptcTagList()
{
    return iptcTags;
}

std::span<const TagItemDef> gpsTagList()
{
    return gpsTags;
}
