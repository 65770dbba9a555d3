#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include <exiv2/exiv2.hpp>

namespace KXImageIO {

// Metadata as they stand in a file. Tags leave out what nobody shows.
struct MetadataBlocks {
    std::vector<uint8_t> exif = {};
    std::vector<uint8_t> iptc = {};
    std::vector<uint8_t> photoshop = {}; // all of Photoshop's resources, IPTC too
    std::vector<uint8_t> xmp = {};
    std::vector<uint8_t> xmpExtension = {}; // of a packet too long for its place in a JPEG
    std::vector<uint8_t> texts = {}; // chunks of a PNG, before its pixels
    std::vector<uint8_t> textsBehind = {};

    bool operator==(const MetadataBlocks &) const = default;

    // These throw for what can't be read.
    Exiv2::IptcData iptcData() const; // texts as UTF-8
    Exiv2::XmpData xmpData() const;
};

// Keeps the blocks of the picture that its thread loads meanwhile. For whoever writes the file anew: nobody
// else has them in memory.
class BlockRecorder {
public:
    BlockRecorder();
    ~BlockRecorder();
    BlockRecorder(const BlockRecorder &) = delete;
    BlockRecorder &operator=(const BlockRecorder &) = delete;

    const MetadataBlocks &blocks() const { return m_blocks; }

    // Readers tell every block that they could read.
    static void record(std::vector<uint8_t> MetadataBlocks::*kind, std::span<const uint8_t> block);
    // Of those that a file has several of.
    static void append(std::vector<uint8_t> MetadataBlocks::*kind, std::span<const uint8_t> block);
    static bool isRecording();

private:
    MetadataBlocks m_blocks;
};

} // namespace KXImageIO
