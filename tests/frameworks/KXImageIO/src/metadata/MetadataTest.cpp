#include "support.h"

#include "ExifBlock.h"
#include "ExifKey.h"
#include "Metadata.h"
#include "xmpPackets.h"

#include <random>
#include <thread>

using namespace KXImageIO;
using namespace std::string_literals;

static Metadata::Bytes bytesOf(const std::string &text)
{
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

static std::string text(const Metadata &metadata, std::string_view key)
{
    auto tag = metadata.getTag(ExifKey(key));
    return tag ? tag->valueText() : "(none)";
}

// A small JPEG with tags that somebody else's program wrote.
static std::string jpegWith(const TempFolder &folder, const std::string &tags)
{
    std::string file = folder / "picture.jpg";
    output("convert -size 8x8 xc:red " + file);
    output("exiftool -q -overwrite_original " + tags + " " + file);
    return file;
}

static std::string block(const std::string &file, const std::string &name)
{
    return output("exiftool -b -" + name + " " + file);
}

// ---- An EXIF block with the maker notes of a Canon camera, which no tool writes

template <typename T> static std::string number(T value)
{
    return {reinterpret_cast<const char *>(&value), sizeof value};
}

struct Entry {
    uint16_t number;
    uint16_t type;
    uint32_t count;
    std::string data;
};

// The directory as it stands at that place of the block, its larger values behind it.
static std::string directory(const std::vector<Entry> &entries, size_t position)
{
    std::string fields = number<uint16_t>(entries.size());
    std::string values;
    size_t valuesPosition = position + 2 + 12 * entries.size() + 4;
    for (const Entry &entry : entries) {
        fields += number(entry.number) + number(entry.type) + number(entry.count);
        if (entry.data.size() <= 4) {
            fields += entry.data + std::string(4 - entry.data.size(), '\0');
        } else {
            fields += number<uint32_t>(valuesPosition + values.size());
            values += entry.data;
        }
    }
    return fields + number<uint32_t>(0) + values;
}

static std::string canonBlock()
{
    std::string shotInfo; // 34 numbers; the first is their size in bytes
    for (uint16_t i = 0; i < 34; ++i)
        shotInfo += number<uint16_t>(i == 0 ? 68 : i == 7 ? 1 : i == 27 ? 3 : 0);
    std::vector<Entry> makernotes{{4, 3, 34, shotInfo}, {6, 2, 14, "Canon EOS 40D\0"s},
        {19, 5, 1, number<uint32_t>(50) + number<uint32_t>(20)}, {180, 3, 1, number<uint16_t>(2)}};

    constexpr uint32_t exifPosition = 100;
    constexpr uint32_t notesPosition = exifPosition + 18; // behind a directory of one entry
    std::string notes = directory(makernotes, notesPosition);
    std::string block =
        "II*\0\x08\0\0\0"s + directory({{271, 2, 6, "Canon\0"s}, {34665, 4, 1, number(exifPosition)}}, 8);
    block.resize(exifPosition);
    return block + directory({{37500, 7, uint32_t(notes.size()), notes}}, exifPosition);
}

// ---- Reading

TEST(Metadata, readsExif)
{
    TempFolder folder;
    std::string file = jpegWith(folder,
        "-Make=Maker -Orientation#=6 -ExposureTime=1/125 -FNumber=2.8 -ISO=200 "
        "-DateTimeOriginal='2010:12:12 12:41:35' "
        "-UserComment='böse See' -GPSLatitude=48.8584 -GPSLatitudeRef=S -InteropIndex=R98");
    std::string exif = block(file, "exif");
    for (const std::string &data : {exif, "Exif\0\0"s + exif}) {
        Metadata metadata;
        ASSERT_TRUE(metadata.readExifProfile(bytesOf(data)));
        EXPECT_EQ(text(metadata, "Exif.Image.Make"), "Maker");
        EXPECT_EQ(metadata.getTag(Metadata::Image, 274)->integer(), 6);
        EXPECT_EQ(text(metadata, "Exif.Exif.ExposureTime"), "1/125");
        EXPECT_EQ(text(metadata, "Exif.Exif.FNumber"), "2.8");
        EXPECT_EQ(text(metadata, "Exif.Exif.ISOSpeedRatings"), "200");
        EXPECT_EQ(text(metadata, "Exif.Exif.DateTimeOriginal"), "2010:12:12 12:41:35");
        EXPECT_EQ(text(metadata, "Exif.Exif.UserComment"), "böse See");
        EXPECT_EQ(text(metadata, "Exif.GPS.GPSLatitude"), "48° 51' 30.24\"");
        EXPECT_EQ(metadata.getTag(ExifKey("Exif.GPS.GPSLatitudeRef"))->text(), "S");
        EXPECT_EQ(text(metadata, "Exif.Interoperability.InteroperabilityIndex"), "R98");
        EXPECT_EQ(metadata.makernoteDirectory(), 0);
    }
}

TEST(Metadata, readsMakernotes)
{
    Metadata metadata;
    ASSERT_TRUE(metadata.readExifProfile(bytesOf(canonBlock())));
    EXPECT_EQ(metadata.makernoteDirectory(), 5);
    EXPECT_EQ(metadata.getTag(Metadata::Makernote, 27, 4)->integer(), 3);
    EXPECT_EQ(metadata.getTag(Metadata::Makernote, 180)->integer(), 2);
    EXPECT_EQ(text(metadata, "Exif.CanonSi.WhiteBalance"), "Daylight");
    EXPECT_EQ(metadata.getTag(Metadata::Makernote, 19)->valueText(), "2.5");
    EXPECT_EQ(ExifKey(*metadata.getTag(Metadata::Makernote, 6)).text(), "Exif.Canon.ImageType");
}

TEST(ExifBlock, leavesMakernotesWhereTheyStand)
{
    constexpr size_t notesPosition = 118;
    constexpr size_t nextDirectory = 34;
    const std::string picture = "\xFF\xD8\xFF\xE0\0\4ab\xFF\xDA\0\2old pixels\xFF\xD9"s;
    std::string old = canonBlock();
    const std::string notes = old.substr(notesPosition);
    old += picture; // a camera's own preview
    const auto thumbnail = uint32_t(old.size());
    old.replace(nextDirectory, 4, number(thumbnail));
    old += directory(
        {{513, 4, 1, number<uint32_t>(thumbnail + 30)}, {514, 4, 1, number<uint32_t>(picture.size())}},
        thumbnail);
    old += picture;

    ExifBlock block({old.begin(), old.end()});
    Exiv2::ExifData tags;
    tags["Exif.Image.Make"] = "Canon, Incorporated";
    tags["Exif.Image.Orientation"] = uint16_t(6);
    tags["Exif.Photo.PixelXDimension"] = uint32_t(9);
    tags["Exif.GPSInfo.GPSLatitudeRef"] = "S";
    block.removePreviews();
    for (int times = 0; times < 2; ++times) { // the second time all find room where they stand
        const size_t size = block.bytes().size();
        block.set(tags);
        EXPECT_EQ(block.bytes().size() == size, times == 1);
        Metadata metadata;
        ASSERT_TRUE(metadata.readExifProfile(block.bytes()));
        EXPECT_EQ(text(metadata, "Exif.Image.Make"), "Canon, Incorporated");
        EXPECT_EQ(metadata.getTag(Metadata::Image, 274)->integer(), 6);
        EXPECT_EQ(metadata.getTag(ExifKey("Exif.Exif.PixelXDimension"))->integer(), 9);
        EXPECT_EQ(metadata.getTag(ExifKey("Exif.GPS.GPSLatitudeRef"))->text(), "S");
        EXPECT_EQ(text(metadata, "Exif.CanonSi.WhiteBalance"), "Daylight");
    }
    block.remove(Exiv2::ExifKey("Exif.Image.Make"));
    const std::string bytes(block.bytes().begin(), block.bytes().end());
    EXPECT_EQ(bytes.substr(notesPosition, notes.size()), notes);
    EXPECT_EQ(bytes.find("old pixels"), std::string::npos);
    EXPECT_EQ(bytes.find("Incorporated"), std::string::npos);

    for (size_t i = 0; i < old.size(); ++i) { // whatever it says, nothing outside is touched
        std::vector<uint8_t> damaged(old.begin(), old.end());
        damaged[i] ^= 0xFF;
        try {
            ExifBlock other(damaged);
            other.removePreviews();
            other.set(tags);
            other.remove(Exiv2::ExifKey("Exif.Image.Make"));
        } catch (const std::runtime_error &) {
        }
    }
}

TEST(ExifBlock, isSoonDoneWithNotesThatLookLikeManyPictures)
{
    for (const auto &[start, end] : {std::pair("\xD8\xFF\xDA"s, ""s), {"\xD8\xFF\0\0\3"s, "\xFF\xD9"s}}) {
        std::string bytes = canonBlock();
        while (bytes.size() < 6'000'000)
            bytes += start;
        bytes += end;
        ExifBlock block({bytes.begin(), bytes.end()});
        block.removePreviews();
        EXPECT_TRUE(std::ranges::equal(block.bytes(), bytesOf(bytes)));
    }
}

TEST(Metadata, readsIPTC)
{
    TempFolder folder;
    std::string file = jpegWith(folder,
        "-IPTC:Keywords=sea -IPTC:Keywords=sun -IPTC:City=Köln -IPTC:Urgency=5 "
        "-IPTC:DateCreated=2010:12:12 -IPTC:Country-PrimaryLocationCode=DEU");
    std::string record = block(file, "iptc");
    std::string resource = "Photoshop 3.0\0"s + "8BIM\x04\x04\0\0\0\0"s + char(record.size() >> 8)
        + char(record.size()) + record;
    for (const std::string &data : {record, resource}) {
        Metadata metadata;
        ASSERT_TRUE(metadata.readIPTCProfile(bytesOf(data)));
        EXPECT_EQ(text(metadata, "Exif.IPTC.Keywords"), "sea,sun");
        EXPECT_EQ(text(metadata, "Exif.IPTC.City"), "Köln");
        EXPECT_EQ(text(metadata, "Exif.IPTC.DateCreated"), "20101212");
        EXPECT_EQ(text(metadata, "Exif.IPTC.Country-PrimaryLocationCode"), "DEU");
    }
    EXPECT_FALSE(Metadata().readIPTCProfile(bytesOf("no records")));
}

TEST(Metadata, sidecarWinsAndPacketOnlyAdds)
{
    TempFolder folder;
    std::filesystem::create_directory(folder / "a.b");
    std::string sidecar = folder / "a.b/photo.xmp";
    output(
        "exiftool -q -XMP-exif:DateTimeOriginal='2010:12:12 12:41:35.25+09:00' -XMP-xmp:Rating=4 "
        "-XMP-dc:Subject=sea "
        "-XMP-dc:Subject=sun -XMP-iptcCore:CreatorCity=Bonn -XMP-xmpRights:UsageTerms='ask me' "
        "-XMP-tiff:Orientation#=6 -XMP-tiff:Make=Other -XMP-exif:FNumber=2.8 -XMP-exif:GPSLatitude=48.8584 "
        + sidecar);
    auto checkAdded = [](const Metadata &metadata) {
        EXPECT_EQ(metadata.getTag(Metadata::ImageIO, Metadata::Rating)->integer(), 4);
        EXPECT_EQ(text(metadata, "Exif.IPTC.Keywords"), "sea,sun");
        EXPECT_EQ(text(metadata, "Exif.IPTC.CiAdrCity"), "Bonn");
        EXPECT_EQ(text(metadata, "Exif.Exif.FNumber"), "2.8");
        EXPECT_EQ(text(metadata, "Exif.GPS.GPSLatitude"), "48° 51' 30.24\"");
        EXPECT_EQ(text(metadata, "Exif.IPTC.RightsUsageTerms"), "ask me");
        EXPECT_EQ(text(metadata, "Exif.Exif.DateTimeOriginal"), "2010:12:12 12:41:35")
            << "the clock's own time";
        EXPECT_EQ(text(metadata, "Exif.Exif.SubsecTimeOriginal"), "25");
        EXPECT_EQ(text(metadata, "Exif.IPTC.TimeCreated"), "124135+0900");
    };

    Metadata withPacket;
    withPacket.addTag(Metadata::Image, Tag::buildTagString(271, "Maker"));
    EXPECT_TRUE(withPacket.readXMPPacket(bytesOf(readFile(sidecar))));
    checkAdded(withPacket);
    EXPECT_EQ(text(withPacket, "Exif.Image.Make"), "Maker");
    EXPECT_EQ(text(withPacket, "Exif.Image.Orientation"), "(none)");
    EXPECT_FALSE(withPacket.readXMPPacket(bytesOf("<x:xmpmeta")));

    for (const char *picture : {"a.b/photo.jpg", "a.b/photo"}) {
        Metadata withSidecar;
        withSidecar.addTag(Metadata::Image, Tag::buildTagString(271, "Maker"));
        withSidecar.readSidecar(folder / picture);
        checkAdded(withSidecar);
        EXPECT_EQ(text(withSidecar, "Exif.Image.Make"), "Other");
        EXPECT_EQ(text(withSidecar, "Exif.Image.Orientation"), "Rotate 90 CW");
    }
}

TEST(Metadata, readsDatesOfWhichOnlyAPartIsKnown)
{
    TempFolder folder;
    for (const auto &[written, read] : {std::pair("1958", "19580101"), {"1971-05", "19710501"}}) {
        std::string sidecar = folder / (read + ".xmp"s);
        output("exiftool -q -XMP-photoshop:DateCreated="s + written + " " + sidecar);
        Metadata metadata;
        ASSERT_TRUE(metadata.readXMPPacket(bytesOf(readFile(sidecar))));
        EXPECT_EQ(text(metadata, "Exif.IPTC.DateCreated"), read);
    }
}

TEST(Metadata, readsWholeFiles)
{
    TempFolder folder;
    std::string file = folder / "picture.tif";
    output("convert -size 8x8 xc:red " + file);
    output("exiftool -q -overwrite_original -Model=Camera -IPTC:City=Bonn -XMP-xmp:Rating=2 " + file);
    Metadata fromPath, fromBytes;
    ASSERT_TRUE(fromPath.readFile(file));
    ASSERT_TRUE(fromBytes.readFile(bytesOf(readFile(file))));
    for (const Metadata *metadata : {&fromPath, &fromBytes}) {
        EXPECT_EQ(text(*metadata, "Exif.Image.Model"), "Camera");
        EXPECT_EQ(text(*metadata, "Exif.IPTC.City"), "Bonn");
        EXPECT_EQ(text(*metadata, "Exif.ImageIO.Rating"), "2");
    }
    EXPECT_FALSE(Metadata().readFile(folder / "missing.tif"));
}

// ---- The store

static std::vector<Tag> allTags(const Metadata &metadata)
{
    std::vector<Tag> tags;
    for (Metadata::Model model : metadata.models()) {
        for (const auto &tag : metadata.tags(model))
            tags.push_back(*tag);
    }
    return tags;
}

TEST(Metadata, keepsEverythingInItsStoredForm)
{
    Metadata metadata;
    metadata.readExifProfile(bytesOf(canonBlock()));
    metadata.addTag(Metadata::ImageIO, Tag::buildTagString(Metadata::UTI, "public.jpeg"));
    metadata.addTag(Metadata::Image, Tag::buildTag32(60000, 7)); // no known name

    std::vector<uint8_t> bytes = metadata.serialize();
    Metadata restored;
    ASSERT_TRUE(restored.deserialize(bytes));
    EXPECT_EQ(allTags(restored), allTags(metadata));
    EXPECT_EQ(restored.makernoteDirectory(), 5);
    EXPECT_EQ(text(restored, "Exif.CanonSi.WhiteBalance"), "Daylight");
    EXPECT_EQ(restored.serialize(), bytes);

    for (size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(Metadata().deserialize(Metadata::Bytes(bytes).first(size)));
    bytes[0] += 1;
    EXPECT_FALSE(Metadata().deserialize(bytes)) << "another version";
}

TEST(Metadata, survivesDamage)
{
    std::string whole = canonBlock();
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = whole.substr(0, i % 3 ? whole.size() : random() % whole.size());
        for (int flips = i % 5; flips > 0 && !damaged.empty(); --flips)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        Metadata metadata;
        metadata.readExifProfile(bytesOf(damaged));
        for (const Tag &tag : allTags(metadata))
            tag.valueText();
    }
}

// Copies of all values would take 250 times the size of the block.
TEST(Metadata, refusesEntriesThatShareTheirBytes)
{
    std::string block = "II*\0\x08\0\0\0"s + number<uint16_t>(250);
    constexpr uint32_t size = 1 << 20;
    for (uint16_t i = 0; i < 250; ++i)
        block += number<uint16_t>(1000 + i) + number<uint16_t>(1) + number(size / 2) + number(size / 2);
    block.resize(size);
    EXPECT_FALSE(Metadata().readExifProfile(bytesOf(block)));
    EXPECT_FALSE(Metadata().readFile(bytesOf(block)));
}

// Lists keep the texts of all their pictures.
TEST(Metadata, leavesOutTextsWithoutEnd)
{
    const auto packet = [](size_t length) {
        return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
               "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
               "<rdf:Description rdf:about='' xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' "
               "photoshop:City='Bonn' photoshop:Headline='"
            + std::string(length, 'x') + "'/></rdf:RDF></x:xmpmeta>";
    };
    for (const size_t length : {2000, 2'000'000}) {
        Metadata metadata;
        EXPECT_TRUE(metadata.readXMPPacket(bytesOf(packet(length))));
        EXPECT_EQ(text(metadata, "Exif.IPTC.City"), "Bonn");
        EXPECT_EQ(metadata.serialize().size() > 2000, length == 2000);
    }
}

TEST(Metadata, writesFieldsWhereOthersFindThemWhateverWasReadBefore)
{
    for (const std::string prefix : {"digiKam", "dc", "mwg-rs"}) {
        EXPECT_TRUE(Metadata().readXMPPacket(bytesOf(
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
            "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' xmlns:"
            + prefix + "='http://elsewhere/' " + prefix + ":Thing='a'/></rdf:RDF></x:xmpmeta>")));
    }
    Exiv2::XmpData xmp;
    xmp["Xmp.digiKam.TagsList"] = "sea";
    xmp["Xmp.dc.subject"] = "sea";
    xmp["Xmp.mwg-rs.Regions"] = "Ann";
    const std::string packet = encodeXMP(xmp);
    for (const char *address : {"http://www.digikam.org/ns/1.0/", "http://purl.org/dc/elements/1.1/",
             "http://www.metadataworkinggroup.com/schemas/regions/"})
        EXPECT_THAT(packet, testing::HasSubstr(address));
    EXPECT_THAT(packet, testing::Not(testing::HasSubstr("elsewhere")));
}

TEST(Metadata, replacesTagsByNumber)
{
    Metadata metadata;
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 6));
    metadata.addTag(Metadata::Image, Tag::buildTag16(274, 3));
    metadata.addTag(Metadata::Image, Tag::buildTag16(277, 3));
    EXPECT_EQ(metadata.tags(Metadata::Image).size(), 2u);
    EXPECT_EQ(text(metadata, "Exif.Image.Orientation"), "Rotate 180");
}

TEST(Metadata, isReadWhileAnotherThreadAdds)
{
    Metadata metadata;
    std::string block = canonBlock();
    std::jthread writer([&] {
        for (int i = 0; i < 200; ++i) {
            metadata.readExifProfile(bytesOf(block));
            metadata.addTag(Metadata::Image, Tag::buildTag16(274, 6));
        }
    });
    for (int i = 0; i < 200; ++i) {
        for (const Tag &tag : allTags(metadata))
            tag.valueText();
        Metadata copy = metadata;
        EXPECT_TRUE(Metadata().deserialize(copy.serialize()));
    }
}

TEST(ExifKey, isPartOfTheTagLibrary)
{
    EXPECT_EQ(ExifKey("Exif.IPTC.By-line").description(), "Author");
    EXPECT_EQ(ExifKey("Exif.IPTC.Country-PrimaryLocationName").number(), 2 << 8 | 101);
    EXPECT_FALSE(ExifKey("Exif.Exif.Nothing").isValid());
    EXPECT_FALSE(Metadata().getTag(ExifKey("Exif.Exif.Nothing")));
    for (const char *key :
        {"", "Exif", "Exif.", "Exif.Exif", "Exif.Exif.", "Exif..Make", "Exif.Nowhere.Make", "Mavericks.Tags"})
        EXPECT_THROW(ExifKey{key}, std::invalid_argument) << key;
}
