#include "support.h"

#include "Number.h"
#include "TagLib.h"
#include "TagText.h"

using namespace KXImageIO;

template <typename T> static Tag tagOf(TagType type, uint32_t count, const std::vector<T> &values)
{
    Tag tag;
    tag.type = type;
    tag.count = count;
    auto bytes = reinterpret_cast<const uint8_t *>(values.data());
    tag.data.assign(bytes, bytes + values.size() * sizeof(T));
    return tag;
}

static Tag rational(const std::vector<uint32_t> &values)
{
    return tagOf(TagType::Rational, static_cast<uint32_t>(values.size() / 2), values);
}

static Tag signedRational(int32_t numerator, int32_t denominator)
{
    return tagOf<int32_t>(TagType::SRational, 1, {numerator, denominator});
}

static Tag bytes(std::string_view text)
{
    auto count = static_cast<uint32_t>(text.size());
    return tagOf(TagType::Undefined, count, std::vector<char>(text.begin(), text.end()));
}

TEST(TagText, readsLikeACamerasDisplay)
{
    using namespace std::string_view_literals;
    struct {
        Metadata::Model model;
        uint16_t number;
        Tag tag;
        std::string text;
    } cases[] = {
        {Metadata::Exif, 33434, rational({10, 1250}), "1/125"},
        {Metadata::Exif, 33434, rational({3, 10}), "0.3"},
        {Metadata::Exif, 33434, rational({30, 1}), "30"},
        {Metadata::Exif, 33437, rational({28, 10}), "2.8"},
        {Metadata::Exif, 33437, rational({95, 100}), "0.95"},
        {Metadata::Exif, 37377, signedRational(7, 1), "1/128"},
        {Metadata::Exif, 37378, rational({6, 1}), "8.0"},
        {Metadata::Exif, 37380, signedRational(-1, 3), "-1/3"},
        {Metadata::Exif, 37380, signedRational(33, 100), "+1/3"},
        {Metadata::Exif, 37380, signedRational(2, 1), "+2"},
        {Metadata::Exif, 37380, signedRational(0, 10), "0"},
        {Metadata::Exif, 37380, signedRational(-65, 100), "-0.65"},
        {Metadata::Exif, 37386, rational({385, 100}), "3.9 mm"},
        {Metadata::Exif, 37385, *Tag::buildTag16(0, 0x19), "Auto, Fired"},
        {Metadata::Exif, 37385, *Tag::buildTag16(0, 77), "On, Red-eye reduction, Return not detected"},
        {Metadata::Exif, 41987, *Tag::buildTag16(0, 9), "Unknown (9)"},
        {Metadata::Exif, 37121, bytes("\1\2\3\0"sv), "Y, Cb, Cr, -"},
        {Metadata::Exif, 41730, bytes("\2\0\2\0\0\1\1\2"sv), "[Red,Green][Green,Blue]"},
        {Metadata::Exif, 37510, bytes("ASCII\0\0\0the sea  "sv), "the sea"},
        {Metadata::GPS, 2, rational({48, 1, 51, 1, 30240, 1000}), "48° 51' 30.24\""},
        {Metadata::GPS, 2, rational({47, 1, 59, 1, 59999, 1000}), "48° 0' 0.00\""},
        {Metadata::GPS, 7, rational({7, 1, 5, 1, 3562, 100}), "07:05:35.62"},
        {Metadata::Image, 282, rational({72, 0}), "0"},
        {Metadata::Image, 315, *Tag::buildTagString(0, "W\xf6rdehoff \x80"), "Wördehoff €"},
        {Metadata::Image, 40093, bytes("\xe4\0=\xd8\0\xde\0\0"sv), "ä😀"},
    };
    for (const auto &[model, number, tag, text] : cases) {
        Tag listed = tag;
        listed.info = TagLib::instance().getTagInfo(model, number);
        EXPECT_EQ(listed.valueText(), text) << number;
    }
}

TEST(Number, isExact)
{
    EXPECT_EQ(Number(6, 8), Number(3, 4));
    EXPECT_EQ(Number(3, -6).numerator, -1);
    EXPECT_EQ(Number(5, 0).denominator, 0);
    EXPECT_EQ(Number(rational({1, 3, 4294967295, 5}), 1), Number(858993459, 1));
    EXPECT_EQ(Number(rational({1, 3}), 1).denominator, 0) << "beyond the end";
    EXPECT_EQ(Number(*Tag::buildTag16(0, 65535, true), 0), Number(-1, 1));
}

TEST(Tag, commentsHaveOneKindOfLineEnd)
{
    EXPECT_EQ(Tag::buildTagComment("a\r\nb\rc\n")->text(), "a\nb\nc\n");
}
