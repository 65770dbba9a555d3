/*
 * Builds, once per process, the table that gives a tag's number its name, its title and the
 * function that writes its value as text. The standard groups come from the rows below, the
 * maker-note groups from Exiv2's lists, and the constructor turns both into TagGroup entries that
 * point back to their group. The finished library is handed out as const, so callers can keep
 * TagInfo pointers. Lookup by number is a binary search and needs sorted groups; only Image and
 * the maker-note groups are sorted in code, the others rely on the order of their rows.
 */
#include "TagLib.h"

#include "TagText.h"

#include <algorithm>
#include <span>

#include <exiv2/tags.hpp>

namespace KXImageIO {

// What the numbers of some tags mean.
struct Choice {
    // Compared with the tag's first element; letter codes are stored as their character value, 'N'
    // as 78.
    int value;
    std::string_view text;
};

// Formatter for tags whose number stands for a choice. The table is a template argument, so each
// use is a plain function that fits Row::text without any state; that requires a table with static
// storage. The first match in table order wins.
template <const auto &choices> static std::string oneOf(const Tag &tag)
{
    // Takes element 0 alone. Text and undefined bytes fall to the default case of Tag::integer, so
    // an Ascii "N" arrives here as 78 and matches 'N' in hemispheres.
    int64_t value = tag.integer();
    for (const Choice &choice : choices) {
        if (choice.value == value)
            return std::string(choice.text);
    }
    // A value outside the table still shows: an Orientation of 9 ends up as its plain text inside
    // "Unknown (...)". Empty plain text stays empty instead of becoming "Unknown ()".
    std::string text = plainText(tag);
    return text.empty() ? text : "Unknown (" + text + ")";
}

constexpr Choice subfileTypes[] = {{0, "Full-resolution image"}, {1, "Reduced-resolution image"},
    {2, "Single page of multi-page image"}, {4, "Transparency mask"}};
// Both 8 and 32946 stand for Deflate, under different texts. 34892 occurs here and among the
// photometric interpretations with another meaning, so the tables can't be merged.
constexpr Choice compressions[] = {{1, "Uncompressed"}, {2, "CCITT 1D"}, {3, "T4/Group 3 Fax"},
    {4, "T6/Group 4 Fax"}, {5, "LZW"}, {6, "JPEG (old-style)"}, {7, "JPEG"}, {8, "Adobe Deflate"},
    {32773, "PackBits"}, {32946, "Deflate"}, {34676, "SGILog"}, {34712, "JPEG 2000"}, {34892, "Lossy JPEG"},
    {34925, "LZMA2"}, {50000, "Zstd"}, {50001, "WebP"}};
constexpr Choice photometricInterpretations[] = {{0, "WhiteIsZero"}, {1, "BlackIsZero"}, {2, "RGB"},
    {3, "RGB Palette"}, {4, "Transparency Mask"}, {5, "CMYK"}, {6, "YCbCr"}, {8, "CIELab"}, {9, "ICCLab"},
    {10, "ITULab"}, {32803, "Color Filter Array"}, {32844, "Pixar LogL"}, {32845, "Pixar LogLuv"},
    {34892, "Linear Raw"}};
// Starts at 1; a 0, which also results from a value with too few bytes, matches no row.
constexpr Choice orientations[] = {{1, "Horizontal (normal)"}, {2, "Mirror horizontal"}, {3, "Rotate 180"},
    {4, "Mirror vertical"}, {5, "Mirror horizontal and rotate 270 CW"}, {6, "Rotate 90 CW"},
    {7, "Mirror horizontal and rotate 90 CW"}, {8, "Rotate 270 CW"}};
constexpr Choice planarConfigurations[] = {{1, "Chunky"}, {2, "Planar"}};
constexpr Choice resolutionUnits[] = {{1, "None"}, {2, "inches"}, {3, "cm"}};
constexpr Choice positionings[] = {{1, "Centered"}, {2, "Co-sited"}};
constexpr Choice exposurePrograms[] = {{0, "Not Defined"}, {1, "Manual"}, {2, "Program AE"},
    {3, "Aperture-priority AE"}, {4, "Shutter speed priority AE"}, {5, "Creative (Slow speed)"},
    {6, "Action (High speed)"}, {7, "Portrait"}, {8, "Landscape"}, {9, "Bulb"}};
constexpr Choice sensitivityTypes[] = {{0, "Unknown"}, {1, "Standard Output Sensitivity"},
    {2, "Recommended Exposure Index"}, {3, "ISO Speed"},
    {4, "Standard Output Sensitivity and Recommended Exposure Index"},
    {5, "Standard Output Sensitivity and ISO Speed"}, {6, "Recommended Exposure Index and ISO Speed"},
    {7, "Standard Output Sensitivity, Recommended Exposure Index and ISO Speed"}};
constexpr Choice meteringModes[] = {{0, "Unknown"}, {1, "Average"}, {2, "Center-weighted average"},
    {3, "Spot"}, {4, "Multi-spot"}, {5, "Multi-segment"}, {6, "Partial"}, {255, "Other"}};
constexpr Choice lightSources[] = {{0, "Unknown"}, {1, "Daylight"}, {2, "Fluorescent"},
    {3, "Tungsten (Incandescent)"}, {4, "Flash"}, {9, "Fine Weather"}, {10, "Cloudy"}, {11, "Shade"},
    {12, "Daylight Fluorescent"}, {13, "Day White Fluorescent"}, {14, "Cool White Fluorescent"},
    {15, "White Fluorescent"}, {16, "Warm White Fluorescent"}, {17, "Standard Light A"},
    {18, "Standard Light B"}, {19, "Standard Light C"}, {20, "D55"}, {21, "D65"}, {22, "D75"}, {23, "D50"},
    {24, "ISO Studio Tungsten"}, {255, "Other"}};
// Each row is a complete combination of flags: 0x59 is 0x40 for red-eye reduction, 0x18 for
// automatic mode and 0x01 for fired. A combination without a row, such as 0x02, isn't taken apart
// but shown as unknown.
constexpr Choice flashes[] = {{0x00, "No Flash"}, {0x01, "Fired"}, {0x05, "Fired, Return not detected"},
    {0x07, "Fired, Return detected"}, {0x08, "On, Did not fire"}, {0x09, "On, Fired"},
    {0x0d, "On, Return not detected"}, {0x0f, "On, Return detected"}, {0x10, "Off, Did not fire"},
    {0x14, "Off, Did not fire, Return not detected"}, {0x18, "Auto, Did not fire"}, {0x19, "Auto, Fired"},
    {0x1d, "Auto, Fired, Return not detected"}, {0x1f, "Auto, Fired, Return detected"},
    {0x20, "No flash function"}, {0x30, "Off, No flash function"}, {0x41, "Fired, Red-eye reduction"},
    {0x45, "Fired, Red-eye reduction, Return not detected"},
    {0x47, "Fired, Red-eye reduction, Return detected"}, {0x49, "On, Red-eye reduction"},
    {0x4d, "On, Red-eye reduction, Return not detected"}, {0x4f, "On, Red-eye reduction, Return detected"},
    {0x50, "Off, Red-eye reduction"}, {0x58, "Auto, Did not fire, Red-eye reduction"},
    {0x59, "Auto, Fired, Red-eye reduction"}, {0x5d, "Auto, Fired, Red-eye reduction, Return not detected"},
    {0x5f, "Auto, Fired, Red-eye reduction, Return detected"}};
// 0xffff is compared as 65535, which a tag of type Short gives through uint16_t. Stored as SShort,
// the same bits read as -1 and match nothing.
constexpr Choice colorSpaces[] = {{1, "sRGB"}, {2, "Adobe RGB"}, {0xffff, "Uncalibrated"}};
constexpr Choice sensingMethods[] = {{1, "Not defined"}, {2, "One-chip color area"},
    {3, "Two-chip color area"}, {4, "Three-chip color area"}, {5, "Color sequential area"}, {7, "Trilinear"},
    {8, "Color sequential linear"}};
// The numbers are byte values, not characters: an undefined byte 3 matches, the character '3',
// which is 51, doesn't.
constexpr Choice fileSources[] = {
    {1, "Film Scanner"}, {2, "Reflection Print Scanner"}, {3, "Digital Camera"}};
constexpr Choice sceneTypes[] = {{1, "Directly photographed"}};
constexpr Choice customRenderings[] = {{0, "Normal"}, {1, "Custom"}};
constexpr Choice exposureModes[] = {{0, "Auto"}, {1, "Manual"}, {2, "Auto bracket"}};
constexpr Choice whiteBalances[] = {{0, "Auto"}, {1, "Manual"}};
constexpr Choice sceneCaptureTypes[] = {{0, "Standard"}, {1, "Landscape"}, {2, "Portrait"}, {3, "Night"}};
constexpr Choice gainControls[] = {
    {0, "None"}, {1, "Low gain up"}, {2, "High gain up"}, {3, "Low gain down"}, {4, "High gain down"}};
constexpr Choice strengths[] = {{0, "Normal"}, {1, "Low"}, {2, "High"}};
constexpr Choice sharpnesses[] = {{0, "Normal"}, {1, "Soft"}, {2, "Hard"}};
constexpr Choice distanceRanges[] = {{0, "Unknown"}, {1, "Macro"}, {2, "Close"}, {3, "Distant"}};
// Keys are letters, as these references are text. One table serves latitudes and longitudes, of
// the picture and of the destination.
constexpr Choice hemispheres[] = {{'N', "North"}, {'S', "South"}, {'E', "East"}, {'W', "West"}};
// Unlike the other GPS references this one is a number, so its keys are 0 and 1, not '0' and '1'.
constexpr Choice altitudes[] = {{0, "Above Sea Level"}, {1, "Below Sea Level"}};
constexpr Choice gpsStates[] = {{'A', "Measurement Active"}, {'V', "Measurement Void"}};
// The keys are the digits as characters: '2' is 50, so a number 2 would not match.
constexpr Choice gpsModes[] = {{'2', "2-Dimensional Measurement"}, {'3', "3-Dimensional Measurement"}};
constexpr Choice speeds[] = {{'K', "km/h"}, {'M', "mph"}, {'N', "knots"}};
constexpr Choice norths[] = {{'M', "Magnetic North"}, {'T', "True North"}};
constexpr Choice distances[] = {{'K', "Kilometers"}, {'M', "Miles"}, {'N', "Nautical Miles"}};
constexpr Choice corrections[] = {{0, "No Correction"}, {1, "Differential Corrected"}};

// One row of a standard group, fixed at compile time. The constructor turns rows into TagInfo
// entries with a pointer to their group. The title may be empty, and Tag::description then has
// nothing to show.
struct Row {
    uint16_t number;
    std::string_view name;
    std::string_view title;
    // Null sends Tag::valueText to plainText.
    std::string (*text)(const Tag &) = nullptr;
};

// Must stay in ascending order: addExifTagsToImage looks numbers up here with a binary search, and
// an entry out of place could be missed and added twice. A row here takes precedence over the Exif
// row of the same number, as with UserComment, 37510. The two DNG versions use the formatter of
// GPSVersionID.
constexpr Row imageTags[] = {
    {254, "SubfileType", "Subfile Type", oneOf<subfileTypes>},
    {256, "ImageWidth", "Image Width"},
    {257, "ImageLength", "Image Height"},
    {258, "BitsPerSample", "Bits Per Sample"},
    {259, "Compression", "Compression", oneOf<compressions>},
    {262, "PhotometricInterpretation", "Photometric Interpretation", oneOf<photometricInterpretations>},
    {269, "DocumentName", "Document Name"},
    {270, "ImageDescription", "Image Description"},
    {271, "Make", "Equipment Make"},
    {272, "Model", "Camera Model"},
    {273, "StripOffsets", "Strip Offsets"},
    {274, "Orientation", "Orientation", oneOf<orientations>},
    {277, "SamplesPerPixel", "Samples Per Pixel"},
    {278, "RowsPerStrip", "Rows Per Strip"},
    {279, "StripByteCounts", "Strip Byte Counts"},
    {282, "XResolution", "Horizontal Resolution"},
    {283, "YResolution", "Vertical Resolution"},
    {284, "PlanarConfiguration", "Planar Configuration", oneOf<planarConfigurations>},
    {285, "PageName", "Page Name"},
    {296, "ResolutionUnit", "Resolution Unit", oneOf<resolutionUnits>},
    {297, "PageNumber", "Page Number"},
    {301, "TransferFunction", "Transfer Function"},
    {305, "Software", "Camera Software"},
    {306, "DateTime", "Image Date"},
    {315, "Artist", "Artist"},
    {316, "HostComputer", "Host Computer"},
    {317, "Predictor", "Predictor"},
    {318, "WhitePoint", "White Point"},
    {319, "PrimaryChromaticities", "Primary Chromaticities"},
    {322, "TileWidth", "Tile Width"},
    {323, "TileLength", "Tile Height"},
    {338, "ExtraSamples", "Extra Samples"},
    {339, "SampleFormat", "Sample Format"},
    {529, "YCbCrCoefficients", "Color Matrix Coefficients"},
    {530, "YCbCrSubSampling", "Chroma Subsampling"},
    {531, "YCbCrPositioning", "Chroma Positioning", oneOf<positionings>},
    {532, "ReferenceBlackWhite", "Black and White Reference"},
    {18246, "Rating", "Rating"},
    {18249, "RatingPercent", "Rating (Percent)"},
    {33432, "Copyright", "Copyright"},
    {37510, "UserComment", "Comment", commentText},
    {40091, "XPTitle", "Title", utf16Text},
    {40092, "XPComment", "Comment", utf16Text},
    {40093, "XPAuthor", "Author", utf16Text},
    {40094, "XPKeywords", "Keywords", utf16Text},
    {40095, "XPSubject", "Subject", utf16Text},
    {50706, "DNGVersion", "DNG Version", gpsVersionText},
    {50707, "DNGBackwardVersion", "DNG Backward Version", gpsVersionText},
    {50708, "UniqueCameraModel", "Unique Camera Model"},
    {50735, "CameraSerialNumber", "Camera Serial Number"},
    {50936, "ProfileName", "Profile Name"},
};

// These rows are used twice, for the Exif group and as additions to the Image group, so a new tag
// or formatter here shows up in both unless imageTags has the number itself. Keep the numbers
// ascending: the Exif group isn't sorted after it is filled, and TagGroup::find would miss tags.
constexpr Row exifTags[] = {
    {33434, "ExposureTime", "Exposure Time", exposureTimeText},
    {33437, "FNumber", "F-Number", fNumberText},
    {34850, "ExposureProgram", "Exposure Program", oneOf<exposurePrograms>},
    {34852, "SpectralSensitivity", "Spectral Sensitivity"},
    {34855, "ISOSpeedRatings", "ISO Speed Rating"},
    {34856, "OECF", "Opto-Electric Conversion"},
    {34858, "TimeZoneOffset", "Time Zone Offset"},
    {34864, "SensitivityType", "Sensitivity Type", oneOf<sensitivityTypes>},
    {34865, "StandardOutputSensitivity", "Standard Output Sensitivity"},
    {34866, "RecommendedExposureIndex", "Recommended Exposure Index"},
    {34867, "ISOSpeed", "ISO Speed"},
    {36864, "ExifVersion", "Exif Version", versionText},
    {36867, "DateTimeOriginal", "Image Generated"},
    {36868, "DateTimeDigitized", "Image Digitized"},
    {36880, "OffsetTime", "Time Zone of Image Date"},
    {36881, "OffsetTimeOriginal", "Time Zone of Generation"},
    {36882, "OffsetTimeDigitized", "Time Zone of Digitization"},
    {37121, "ComponentsConfiguration", "Components Configuration", componentsText},
    {37122, "CompressedBitsPerPixel", "Compressed Bits Per Pixel"},
    {37377, "ShutterSpeedValue", "Shutter Speed", shutterSpeedText},
    {37378, "ApertureValue", "Aperture", apertureText},
    {37379, "BrightnessValue", "Brightness"},
    {37380, "ExposureBiasValue", "Exposure Bias", exposureBiasText},
    {37381, "MaxApertureValue", "Maximum Lens Aperture", apertureText},
    {37382, "SubjectDistance", "Subject Distance", metresText},
    {37383, "MeteringMode", "Metering Mode", oneOf<meteringModes>},
    {37384, "LightSource", "Light Source", oneOf<lightSources>},
    {37385, "Flash", "Flash", oneOf<flashes>},
    {37386, "FocalLength", "Focal Length", millimetresText},
    {37393, "ImageNumber", "Image Number"},
    {37396, "SubjectArea", "Subject Area"},
    {37510, "UserComment", "Comment", commentText},
    {37520, "SubsecTime", "Image Date Subseconds"},
    {37521, "SubsecTimeOriginal", "Image Generated Subseconds"},
    {37522, "SubsecTimeDigitized", "Image Digitized Subseconds"},
    {40960, "FlashpixVersion", "Flashpix Version", versionText},
    {40961, "ColorSpace", "Color Space Information", oneOf<colorSpaces>},
    {40962, "PixelXDimension", "Image Width"},
    {40963, "PixelYDimension", "Image Height"},
    {40964, "RelatedSoundFile", "Related Sound File"},
    {41483, "FlashEnergy", "Flash Energy"},
    {41484, "SpatialFrequencyResponse", "Spatial Frequency Response"},
    {41486, "FocalPlaneXResolution", "Focal Plane Horizontal Resolution"},
    {41487, "FocalPlaneYResolution", "Focal Plane Vertical Resolution"},
    {41488, "FocalPlaneResolutionUnit", "Focal Plane Resolution Unit", oneOf<resolutionUnits>},
    {41492, "SubjectLocation", "Subject Location"},
    {41493, "ExposureIndex", "Exposure Index"},
    {41495, "SensingMethod", "Sensing Method", oneOf<sensingMethods>},
    {41728, "FileSource", "File Source", oneOf<fileSources>},
    {41729, "SceneType", "Scene Type", oneOf<sceneTypes>},
    {41730, "CFAPattern", "Color Filter Pattern", cfaPatternText},
    {41985, "CustomRendered", "Custom Rendered", oneOf<customRenderings>},
    {41986, "ExposureMode", "Exposure Mode", oneOf<exposureModes>},
    {41987, "WhiteBalance", "White Balance", oneOf<whiteBalances>},
    {41988, "DigitalZoomRatio", "Digital Zoom Ratio"},
    {41989, "FocalLenIn35mmFilm", "Focal Length in 35 mm Film", millimetresText},
    {41990, "SceneCaptureType", "Scene Capture Type", oneOf<sceneCaptureTypes>},
    {41991, "GainControl", "Gain Control", oneOf<gainControls>},
    {41992, "Contrast", "Contrast", oneOf<strengths>},
    {41993, "Saturation", "Saturation", oneOf<strengths>},
    {41994, "Sharpness", "Sharpness", oneOf<sharpnesses>},
    {41995, "DeviceSettingDescription", "Device Setting Description"},
    {41996, "SubjectDistRange", "Subject Distance Range", oneOf<distanceRanges>},
    {42016, "ImageUniqueID", "Unique Image ID"},
    {42032, "CameraOwnerName", "Camera Owner"},
    {42033, "BodySerialNumber", "Camera Serial Number"},
    {42034, "LensSpecification", "Lens Specification"},
    {42035, "LensMake", "Lens Make"},
    {42036, "LensModel", "Lens Model"},
    {42037, "LensSerialNumber", "Lens Serial Number"},
    {42240, "GammaCoefficient", "Gamma"},
};

// 0 is a valid number here, so it can't serve as a mark for a missing tag. Values and their
// references are separate tags and a formatter gets only the one, so degreesText can't tell north
// from south. No sort follows, so the numbers must ascend.
constexpr Row gpsTags[] = {
    {0, "GPSVersionID", "GPS Version", gpsVersionText},
    {1, "GPSLatitudeRef", "Latitude Reference", oneOf<hemispheres>},
    {2, "GPSLatitude", "Latitude", degreesText},
    {3, "GPSLongitudeRef", "Longitude Reference", oneOf<hemispheres>},
    {4, "GPSLongitude", "Longitude", degreesText},
    {5, "GPSAltitudeRef", "Altitude Reference", oneOf<altitudes>},
    {6, "GPSAltitude", "Altitude", metresText},
    {7, "GPSTimeStamp", "Time (UTC)", timeOfDayText},
    {8, "GPSSatellites", "Satellites"},
    {9, "GPSStatus", "Receiver Status", oneOf<gpsStates>},
    {10, "GPSMeasureMode", "Measurement Mode", oneOf<gpsModes>},
    {11, "GPSDOP", "Measurement Precision"},
    {12, "GPSSpeedRef", "Speed Unit", oneOf<speeds>},
    {13, "GPSSpeed", "Speed"},
    {14, "GPSTrackRef", "Direction of Movement Reference", oneOf<norths>},
    {15, "GPSTrack", "Direction of Movement"},
    {16, "GPSImgDirectionRef", "Direction of Image Reference", oneOf<norths>},
    {17, "GPSImgDirection", "Direction of Image"},
    {18, "GPSMapDatum", "Geodetic Survey Data"},
    {19, "GPSDestLatitudeRef", "Destination Latitude Reference", oneOf<hemispheres>},
    {20, "GPSDestLatitude", "Destination Latitude", degreesText},
    {21, "GPSDestLongitudeRef", "Destination Longitude Reference", oneOf<hemispheres>},
    {22, "GPSDestLongitude", "Destination Longitude", degreesText},
    {23, "GPSDestBearingRef", "Destination Bearing Reference", oneOf<norths>},
    {24, "GPSDestBearing", "Destination Bearing"},
    {25, "GPSDestDistanceRef", "Destination Distance Unit", oneOf<distances>},
    {26, "GPSDestDistance", "Destination Distance"},
    {27, "GPSProcessingMethod", "Processing Method", commentText},
    {28, "GPSAreaInformation", "Area", commentText},
    {29, "GPSDateStamp", "Date (UTC)"},
    {30, "GPSDifferental", "Differential Correction", oneOf<corrections>},
    {31, "GPSHPositioningError", "Horizontal Positioning Error", metresText},
};

// The numbers 1 and 2 occur in the GPS group too; a number identifies a tag only together with its
// group.
constexpr Row interoperabilityTags[] = {
    {1, "InteroperabilityIndex", "Interoperability Index"},
    {2, "InteroperabilityVersion", "Interoperability Version", versionText},
    {4096, "RelatedImageFileFormat", "Related Image File Format"},
    {4097, "RelatedImageWidth", "Related Image Width"},
    {4098, "RelatedImageLength", "Related Image Height"},
};

// The number is the record times 256 plus the data set. From 16385 on stand fields that only XMP has.
constexpr Row iptcTags[] = {
    {256, "EnvelopeRecordVersion", "Envelope Record Version"},
    {261, "Destination", "Destination"},
    {276, "FileFormat", "File Format"},
    {278, "FileVersion", "File Version"},
    {286, "ServiceIdentifier", "Service Identifier"},
    {296, "EnvelopeNumber", "Envelope Number"},
    {306, "ProductID", "Product ID"},
    {316, "EnvelopePriority", "Envelope Priority"},
    {326, "DateSent", "Date Sent"},
    {336, "TimeSent", "Time Sent"},
    {346, "CodedCharacterSet", "Coded Character Set"},
    {356, "UniqueObjectName", "Unique Object Name"},
    {512, "ApplicationRecordVersion", "Application Record Version"},
    {515, "ObjectTypeReference", "Object Type Reference"},
    {516, "ObjectAttributeReference", "Intellectual Genre"},
    {517, "ObjectName", "Title"},
    {519, "EditStatus", "Edit Status"},
    {520, "EditorialUpdate", "Editorial Update"},
    {522, "Urgency", "Urgency"},
    {524, "SubjectReference", "Subject Reference"},
    {527, "Category", "Category"},
    {532, "SupplementalCategory", "Supplemental Category"},
    {534, "FixtureIdentifier", "Fixture Identifier"},
    {537, "Keywords", "Keywords"},
    {538, "ContentLocationCode", "Content Location Code"},
    {539, "ContentLocationName", "Content Location Name"},
    {542, "ReleaseDate", "Release Date"},
    {547, "ReleaseTime", "Release Time"},
    {549, "ExpirationDate", "Expiration Date"},
    {550, "ExpirationTime", "Expiration Time"},
    {552, "SpecialInstructions", "Instructions"},
    {554, "ActionAdvised", "Action Advised"},
    {557, "ReferenceService", "Reference Service"},
    {559, "ReferenceDate", "Reference Date"},
    {562, "ReferenceNumber", "Reference Number"},
    {567, "DateCreated", "Date Created"},
    {572, "TimeCreated", "Time Created"},
    {574, "DigitalCreationDate", "Digital Creation Date"},
    {575, "DigitalCreationTime", "Digital Creation Time"},
    {577, "OriginatingProgram", "Originating Program"},
    {582, "ProgramVersion", "Program Version"},
    {587, "ObjectCycle", "Object Cycle"},
    {592, "By-line", "Author"},
    {597, "By-lineTitle", "Job Title"},
    {602, "City", "City"},
    {604, "SubLocation", "Sub-Location"},
    {607, "Province-State", "State/Province"},
    {612, "Country-PrimaryLocationCode", "ISO Country Code"},
    {613, "Country-PrimaryLocationName", "Country Name"},
    {615, "OriginalTransmissionReference", "Job Identifier"},
    {617, "Headline", "Headline"},
    {622, "Credit", "Credit Line"},
    {627, "Source", "Source"},
    {628, "CopyrightNotice", "Copyright Notice"},
    {630, "Contact", "Contact"},
    {632, "Caption-Abstract", "Caption"},
    {634, "Writer-Editor", "Caption Writer"},
    {642, "ImageType", "Image Type"},
    {643, "ImageOrientation", "Image Orientation"},
    {647, "LanguageIdentifier", "Language Identifier"},
    {16385, "Scene", "IPTC Scene"},
    {16386, "StarRating", "Star Rating"},
    {16387, "RightsUsageTerms", "Rights Usage Terms"},
    {16388, "CiAdrExtadr", "Address"},
    {16389, "CiAdrCity", "Contact City"},
    {16390, "CiAdrRegion", "Contact State/Province"},
    {16391, "CiAdrCode", "Contact Postal Code"},
    {16392, "CiAdrCtry", "Contact Country"},
    {16393, "CiTelWork", "Phone"},
    {16394, "CiEmailWork", "Email"},
    {16395, "CiUrlWork", "Website"},
};

// The numbers are enumerators of Metadata, and the rows must follow their ascending order, because
// this group isn't sorted either. UTI and Type have an empty title, which Tag::description returns
// as it is, so a reader gets no label for them.
constexpr Row imageIOTags[] = {
    {Metadata::UTI, "UTI", ""},
    {Metadata::Rating, "Rating", "Rating"},
    {Metadata::Type, "Type", ""},
    {Metadata::Width, "Width", "Image Width"},
    {Metadata::Height, "Height", "Image Height"},
};

struct StandardGroup {
    std::string_view name;
    Metadata::Model model;
    std::span<const Row> rows;
};

// Image must stay first, since the constructor extends m_groups.front() with the Exif rows. The
// position in this list, followed by the maker-note list, is also the group index that encode
// writes and decode reads, so inserting or moving a group changes the meaning of bytes encoded
// before.
constexpr StandardGroup standardGroups[] = {
    {"Image", Metadata::Image, imageTags},
    {"Exif", Metadata::Exif, exifTags},
    {"GPS", Metadata::GPS, gpsTags},
    {"Interoperability", Metadata::Interoperability, interoperabilityTags},
    {"IPTC", Metadata::IPTC, iptcTags},
    {"ImageIO", Metadata::ImageIO, imageIOTags},
};

// Directory and parent don't identify a group: NikonLd1 to NikonLd4 all have directory 53 and
// parent 152, so the name has to decide between them.
struct MakernoteGroup {
    const char *name;
    int directory;
    // 0 for the maker's own directory, otherwise the number of the record that holds the group's
    // tags: CanonCs belongs to record 1.
    uint16_t parent;
};

// Directory 57 stands for every maker without a number of its own.
constexpr MakernoteGroup makernoteGroups[] = {
    {"Canon", 5, 0},
    {"CanonCs", 5, 1},
    {"CanonSi", 5, 4},
    {"CanonPa", 5, 5},
    {"CanonCf", 5, 15},
    {"CanonPi", 5, 18},
    {"CanonTi", 5, 53},
    {"CanonFi", 5, 147},
    {"CanonPr", 5, 160},
    {"Casio", 45, 0},
    {"Casio2", 46, 0},
    {"Fujifilm", 47, 0},
    {"Minolta", 50, 0},
    {"MinoltaCsOld", 50, 1},
    {"MinoltaCsNew", 50, 3},
    {"MinoltaCs7D", 50, 4},
    {"MinoltaCs5D", 50, 276},
    {"Nikon1", 51, 0},
    {"Nikon2", 52, 0},
    {"Nikon3", 53, 0},
    {"NikonPreview", 53, 17},
    {"NikonVr", 53, 31},
    {"NikonPc", 53, 35},
    {"NikonWt", 53, 36},
    {"NikonIi", 53, 37},
    {"NikonAf", 53, 136},
    {"NikonSiD80", 53, 145},
    {"NikonSiD40", 53, 145},
    {"NikonSiD300a", 53, 145},
    {"NikonSiD300b", 53, 145},
    {"NikonSi02xx", 53, 145},
    {"NikonSi01xx", 53, 145},
    {"NikonCb1", 53, 151},
    {"NikonCb2", 53, 151},
    {"NikonCb2a", 53, 151},
    {"NikonCb2b", 53, 151},
    {"NikonCb3", 53, 151},
    {"NikonCb4", 53, 151},
    {"NikonLd1", 53, 152},
    {"NikonLd2", 53, 152},
    {"NikonLd3", 53, 152},
    {"NikonLd4", 53, 152},
    {"NikonFl1", 53, 168},
    {"NikonFl2", 53, 168},
    {"NikonFl3", 53, 168},
    {"NikonMe", 53, 176},
    {"NikonAf2", 53, 183},
    {"NikonAf22", 53, 183},
    {"NikonFi", 53, 184},
    {"NikonAFT", 53, 185},
    {"Olympus", 54, 0},
    {"Olympus2", 54, 0},
    {"OlympusEq", 54, 8208},
    {"OlympusCs", 54, 8224},
    {"OlympusRd", 54, 8240},
    {"OlympusRd2", 54, 8241},
    {"OlympusIp", 54, 8256},
    {"OlympusFi", 54, 8272},
    {"OlympusFe1", 54, 8448},
    {"OlympusFe2", 54, 8704},
    {"OlympusFe3", 54, 8960},
    {"OlympusFe4", 54, 9216},
    {"OlympusFe5", 54, 9472},
    {"OlympusFe6", 54, 9728},
    {"OlympusFe7", 54, 9984},
    {"OlympusFe8", 54, 10240},
    {"OlympusFe9", 54, 10496},
    {"OlympusRi", 54, 12288},
    {"Panasonic", 55, 0},
    {"Pentax", 56, 0},
    {"PentaxDng", 56, 0},
    {"Samsung2", 57, 0},
    {"SamsungPictureWizard", 57, 33},
    {"SamsungPreview", 57, 53},
    {"Sony1", 57, 0},
    {"Sony2", 57, 0},
    {"Sony1MltCsOld", 57, 1},
    {"Sony1MltCsNew", 57, 3},
    {"Sony1MltCs7D", 57, 4},
    {"Sony1Cs", 57, 276},
    {"Sony1Cs2", 57, 276},
    {"Sony1MltCsA100", 57, 276},
    {"Sony2Cs", 57, 276},
    {"Sony2Cs2", 57, 276},
    {"Sony2010e", 57, 8208},
    {"Sony2Fp", 57, 37890},
    {"SonyMinolta", 57, 45096},
    {"Sigma", 58, 0},
};

// Stores the address of the group, so the group must be at its final place before the first tag is
// added. push_back may move earlier entries, so pointers to tags are good only once the group is
// complete.
static void addTag(TagGroup &group, uint16_t number, std::string_view name, std::string_view title,
    std::string (*text)(const Tag &) = nullptr)
{
    group.tags.push_back({&group, number, name, title, text});
}

// TagGroup::find needs ascending numbers. The sort is stable, so among equal numbers the entry
// added first stays in front, and that is the one find returns.
static void sortTags(TagGroup &group)
{
    std::ranges::stable_sort(group.tags, {}, &TagInfo::number);
}

// Fills a maker-note group from Exiv2's static list of that name. The entries get no formatter;
// for their text Tag::valueText goes to the tag's makernotes, or to plainText if it has none.
static void addExiv2Tags(TagGroup &group, const char *exiv2Group)
{
    constexpr uint16_t endOfList = 0xffff;
    const Exiv2::TagInfo *tag = Exiv2::ExifTags::tagList(exiv2Group);
    // The list has no length: it ends at the entry numbered 0xffff. A null list ends the loop at
    // once and leaves the group empty.
    for (; tag && tag->tag_ != endOfList; ++tag) {
        // A name that starts with 0x only repeats the number. Such tags are left out, so find
        // returns null for them, as for a tag that isn't listed at all.
        bool isNamed = !std::string_view(tag->name_).starts_with("0x");
        if (isNamed)
            addTag(group, tag->tag_, tag->name_, tag->title_);
    }
    // find relies on ascending numbers, which Exiv2's list needn't have.
    sortTags(group);
}

// Scanners and raw files write tags of the exposure into the first directory.
static void addExifTagsToImage(TagGroup &image)
{
    for (const Row &row : exifTags) {
        // Searches the constant rows, not the group that grows in this loop and is out of order
        // meanwhile. UserComment, 37510, is found and skipped; ExposureTime, 33434, isn't and goes
        // in with its Exif formatter.
        if (!std::ranges::binary_search(imageTags, row.number, {}, &Row::number))
            addTag(image, row.number, row.name, row.title, row.text);
    }
    // Until this sort the additions stand behind 50936, the last image row; 33434 has to move up
    // to right after 33432.
    sortTags(image);
}

const TagInfo *TagGroup::find(uint16_t number) const
{
    // lower_bound gives the first entry that isn't smaller, which needn't be the one asked for:
    // 260 in the Image group lands on 262, and the comparison turns that into null.
    auto tag = std::ranges::lower_bound(tags, number, {}, &TagInfo::number);
    return tag != tags.end() && tag->number == number ? &*tag : nullptr;
}

const TagInfo *TagGroup::find(std::string_view tagName) const
{
    // The tags are sorted by number, not name, so this walks through them. Case counts, and of
    // several tags with one name the lowest number wins.
    auto tag = std::ranges::find(tags, tagName, &TagInfo::name);
    return tag != tags.end() ? &*tag : nullptr;
}

const TagLib &TagLib::instance()
{
    // Built on the first call; the language makes other threads wait until it is complete. The
    // constructor must not call instance() itself, which would enter the initialization again.
    static const TagLib library;
    return library;
}

TagLib::TagLib()
{
    // The loops add one group for each counted row, so the vector never outgrows this capacity.
    // Groups from a further source must be counted here too, or a reallocation would leave the
    // group pointers of earlier tags dangling.
    m_groups.reserve(std::size(standardGroups) + std::size(makernoteGroups)); // tags point to their groups
    for (const StandardGroup &standard : standardGroups) {
        // The group goes into the vector before it gets tags, because addTag records its address.
        // The two zeros are the parent and the directory, which only maker-note groups set.
        TagGroup &group = m_groups.emplace_back(TagGroup{standard.name, standard.model, 0, 0, {}});
        for (const Row &row : standard.rows)
            addTag(group, row.number, row.name, row.title, row.text);
    }
    // Runs after the loop, when the Image rows are in; front() is Image because standardGroups
    // begins with it.
    addExifTagsToImage(m_groups.front());
    for (const MakernoteGroup &makernote : makernoteGroups) {
        // The parent is passed before the directory, the reverse of their order in MakernoteGroup.
        addExiv2Tags(m_groups.emplace_back(TagGroup{
                         makernote.name, Metadata::Makernote, makernote.parent, makernote.directory, {}}),
            makernote.name);
    }
}

const TagGroup *TagLib::group(std::string_view name) const
{
    auto group = std::ranges::find(m_groups, name, &TagGroup::name);
    return group != m_groups.end() ? &*group : nullptr;
}

const TagGroup *TagLib::group(Metadata::Model model) const
{
    auto group = std::ranges::find(m_groups, model, &TagGroup::model);
    // Every maker-note group has the model Makernote, so the search would stop at the first,
    // Canon, whatever the maker. The model alone can't choose one, hence null.
    return group != m_groups.end() && model != Metadata::Makernote ? &*group : nullptr;
}

// Covers the standard groups only. For Makernote, group() gives null and so does this, whatever
// the number; such tags are found through their group, by name or index.
const TagInfo *TagLib::getTagInfo(Metadata::Model model, uint16_t number) const
{
    const TagGroup *found = group(model);
    return found ? found->find(number) : nullptr;
}

} // namespace KXImageIO
