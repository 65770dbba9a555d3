#pragma once

#include <string>
#include <string_view>

namespace KXImageIO {

struct Tag;

// How a tag's value reads. Every function fits the column "text" of the tag library.

// Text as it stands, numbers with blanks between.
std::string plainText(const Tag &tag);

std::string exposureTimeText(const Tag &tag); // 1/125
std::string shutterSpeedText(const Tag &tag); // the same from its binary logarithm
std::string fNumberText(const Tag &tag); // 2.8
std::string apertureText(const Tag &tag); // the same from its binary logarithm
std::string exposureBiasText(const Tag &tag); // +1/3
std::string millimetresText(const Tag &tag);
std::string metresText(const Tag &tag);
std::string degreesText(const Tag &tag); // 48° 51' 30.24"
std::string timeOfDayText(const Tag &tag); // 14:33:35.62
std::string versionText(const Tag &tag); // four characters
std::string gpsVersionText(const Tag &tag); // 2.2.0.0
std::string componentsText(const Tag &tag); // Y, Cb, Cr, -
std::string cfaPatternText(const Tag &tag); // [Red,Green][Green,Blue]
std::string commentText(const Tag &tag); // without the code of its characters
std::string utf16Text(const Tag &tag);

// Text from a file, which is UTF-8 or else Windows-1252.
std::string toUTF8(std::string_view bytes);
std::string withoutTrailingBlanks(std::string text);
// Whatever the user's language says of A to Z.
std::string inSmallLetters(std::string text);

} // namespace KXImageIO
