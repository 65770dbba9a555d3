#include "pngMetadata.h"

#include "MetadataBlocks.h"
#include "TagText.h"
#include "inflated.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace KXImageIO {

namespace {

constexpr std::string_view xmpKey = "xml:com.adobe.xmp";
constexpr std::string_view profileKey = "raw profile type ";

// Takes the text up to a separator, and that as well.
std::string_view takeField(std::string_view &text, char separator)
{
    const std::string_view field = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
    return field;
}

Metadata::Bytes bytesOfChunk(std::string_view text)
{
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

// An empty line, a line with the name, one with the length, and then lines of hexadecimal digits.
std::vector<uint8_t> rawProfile(std::string_view text)
{
    for (int line = 0; line < 3; ++line)
        takeField(text, '\n');
    std::vector<uint8_t> bytes;
    while (text.size() >= 2) {
        uint8_t byte = 0;
        const bool isByte = std::from_chars(text.data(), text.data() + 2, byte, 16).ptr == text.data() + 2;
        if (isByte)
            bytes.push_back(byte);
        text.remove_prefix(isByte ? 2 : 1);
    }
    return bytes;
}

class ChunkReader {
public:
    explicit ChunkReader(Metadata &metadata)
        : m_metadata(metadata)
    {
    }

    void read(IOStream &stream)
    {
        constexpr int64_t signatureBytes = 8;
        constexpr int64_t bytesAroundData = 12; // length, type and checksum
        const int64_t end = stream.size();
        for (int64_t position = signatureBytes; position + bytesAroundData <= end;) {
            stream.seek(position);
            const int64_t length = stream.readInt32BE();
            std::string type(4, 0);
            stream.readExactly(type.data(), type.size());
            const int64_t start = std::exchange(position, position + length + bytesAroundData);
            if (type == "IEND" || type[0] == 0 || position > end)
                return;
            m_isBehindPixels |= type == "IDAT";
            const bool isWanted =
                type == "IHDR" || type == "eXIf" || type == "tEXt" || type == "zTXt" || type == "iTXt";
            if (!isWanted || size_t(length) > m_room)
                continue;
            std::string chunk(size_t(length + bytesAroundData), 0);
            stream.seek(start);
            stream.readExactly(chunk.data(), chunk.size());
            m_room -= size_t(length);
            readChunk(type, chunk);
        }
    }

private:
    void readChunk(std::string_view type, std::string_view chunk)
    {
        constexpr size_t bytesBefore = 8; // length and type
        constexpr size_t bytesBehind = 4;
        std::string_view data = chunk.substr(bytesBefore, chunk.size() - bytesBefore - bytesBehind);
        if (type == "IHDR") {
            constexpr size_t placeOfBits = 8;
            if (data.size() > placeOfBits && data[placeOfBits] == 16) // which the pixels don't tell any more
                m_metadata.addTag(Metadata::Image, Tag::buildTag16(Metadata::BitsTag, 16));
            return;
        }
        if (type == "eXIf") {
            m_metadata.readExifProfile(bytesOfChunk(data));
            return;
        }
        const std::string key = inSmallLetters(std::string(takeField(data, 0)));
        if (key != xmpKey && !key.starts_with(profileKey)) {
            BlockRecorder::append(m_isBehindPixels ? &MetadataBlocks::textsBehind : &MetadataBlocks::texts,
                bytesOfChunk(chunk));
        }
        if (type == "tEXt") {
            readText(key, data);
        } else if (type == "zTXt" && !data.empty()) {
            readText(key, unpacked(data.substr(1)));
        } else if (type == "iTXt" && data.size() >= 2) {
            const bool isPacked = data[0] != 0;
            data.remove_prefix(2);
            takeField(data, 0); // the language
            takeField(data, 0); // the key in that language
            readText(key, isPacked ? unpacked(data) : std::string(data));
        }
    }

    void readText(std::string_view key, std::string_view text)
    {
        constexpr size_t longestComment = 1 << 20; // programs note there how they made a picture
        if (key == xmpKey)
            m_metadata.readXMPPacket(bytesOfChunk(text));
        else if (key.starts_with(profileKey))
            readProfile(key.substr(profileKey.size()), rawProfile(text));
        // Others name programs and dates. A title behind the pixels must not take the comment's place.
        else if (text.size() <= longestComment
            && (key == "comment" || key == "description" || (key == "title" && !m_isBehindPixels)))
            m_metadata.addTag(Metadata::Image, Tag::buildTagComment(text));
    }

    void readProfile(std::string_view name, Metadata::Bytes bytes)
    {
        if (name == "exif" || name == "app1")
            m_metadata.readExifProfile(bytes);
        else if (name == "xmp")
            m_metadata.readXMPPacket(bytes);
        else if (name == "iptc" || name == "8bim")
            m_metadata.readIPTCProfile(bytes);
    }

    std::string unpacked(std::string_view packed)
    {
        std::string text = inflated(packed, m_room);
        m_room -= text.size();
        return text;
    }

    Metadata &m_metadata;
    size_t m_room = 32 << 20; // bytes for all chunks together, and for what they unpack to
    bool m_isBehindPixels = false;
};

} // namespace

void readPNGMetadata(IOStream &stream, Metadata &metadata)
{
    ChunkReader(metadata).read(stream);
}

} // namespace KXImageIO
