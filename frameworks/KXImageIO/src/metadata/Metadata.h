#pragma once

#include "Tag.h"

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace KXImageIO {

class ExifKey;

// The tags of an image or a frame, grouped by model. Any thread may read it while another adds tags.
class Metadata {
public:
    enum Model {
        Image = 1,
        Exif = 2,
        GPS = 3,
        Makernote = 4,
        Interoperability = 5,
        IPTC = 6,
        GeoTiff = 7,
        Anim = 8,
        ImageIO = 11, // the library's own: see ImageIOTag
    };
    // Tags of the model ImageIO.
    enum ImageIOTag : uint16_t { UTI = 1, Rating = 2, Type = 3, Width = 256, Height = 257 };

    using Bytes = std::span<const uint8_t>;
    using TagPtr = std::shared_ptr<const Tag>;

    Metadata() = default;
    Metadata(const Metadata &other);
    Metadata &operator=(const Metadata &other);

    TagPtr getTag(Model model, uint16_t number, uint16_t parent = 0) const;
    TagPtr getTag(const ExifKey &key) const;
    std::vector<TagPtr> tags(Model model) const;
    // Replaces the tag with the same number and parent.
    void addTag(Model model, std::shared_ptr<Tag> tag);
    void clear();

    // The tag library's directory of the maker notes: 5 Canon, 51 to 53 Nikon, 55 Panasonic, 56 Pentax, 58 Sigma
    // among others; 0 when there are none.
    int makernoteDirectory() const;

    // The blocks that codecs hand over. What can't be read adds nothing; false tells so.
    bool readExifProfile(Bytes data); // with or without "Exif\0\0" before the TIFF header
    bool readIPTCProfile(Bytes data); // a bare IPTC block or a Photoshop resource block that holds one
    bool readXMPPacket(Bytes packet);
    // Whatever a whole file says of itself (TIFF and camera raw).
    bool readFile(const std::filesystem::path &path);
    bool readFile(Bytes file);
    // The .xmp file beside a picture. Its values replace those of the picture.
    void readSidecar(const std::filesystem::path &picture);

    // The form stored with database thumbnails.
    std::vector<uint8_t> serialize() const;
    bool deserialize(Bytes data);

    // Called after every added tag, on the thread that adds it.
    std::function<void()> changed;

private:
    mutable std::recursive_mutex m_mutex;
    std::map<Model, std::map<std::pair<uint16_t, uint16_t>, TagPtr>> m_models;
    int m_makernoteDirectory = 0;
};

} // namespace KXImageIO
