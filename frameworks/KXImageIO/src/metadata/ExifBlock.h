#pragma once

#include "Metadata.h"

#include <cstdint>
#include <string>
#include <vector>

#include <exiv2/exif.hpp>

namespace KXImageIO {

// An Exif block that gets other values. All else stays where it stands, since maker notes say how far away
// their parts are, in ways that only their maker knows.
class ExifBlock {
public:
    // Throws when it is none.
    explicit ExifBlock(std::vector<uint8_t> block);

    // These know the tags of the image, of Exif and of GPS.
    bool has(const Exiv2::ExifKey &key) const { return find(directory(key.groupName()), key.tag()); }
    void set(const Exiv2::ExifData &tags); // each takes the place of the one with its number
    void remove(const Exiv2::ExifKey &key);
    // Small copies of the picture, also those in maker notes.
    void removePreviews();

    const std::vector<uint8_t> &bytes() const { return m_bytes; }

private:
    struct Range {
        size_t start = 0;
        size_t size = 0;
        size_t end() const { return start + size; }
    };

    // Places are counted from the start; 0 stands for none.
    size_t number(size_t place, int size) const; // zero beyond the end
    void setNumber(size_t place, int size, size_t value);
    size_t append(const std::vector<uint8_t> &bytes);
    void wipe(Range range);
    size_t findEndOfJPEG(size_t start, size_t lastEnd) const; // 0 where there is none

    size_t directory(const std::string &group) const;
    size_t wholeDirectory(size_t place) const; // none for one that the block doesn't hold
    std::vector<size_t> directories() const;
    void setDirectory(const std::string &group, size_t place);
    void removeThumbnail(size_t directory);

    size_t endOfEntries(size_t directory) const { return directory + 2 + 12 * number(directory, 2); }
    // With the place of the next one, for which some cameras leave room only in the first.
    size_t endOfDirectory(size_t directory) const;
    size_t find(size_t directory, size_t tag) const;
    size_t add(const std::string &group, size_t tag);
    void set(const Exiv2::Exifdatum &tag);

    // Where an entry has its value: nowhere if that fits into the entry itself.
    Range valueOf(size_t entry) const;
    // By a directory or an entry, but for one: some programs store equal values once.
    bool isUsed(Range range, size_t exceptEntry = 0) const;
    Range wipeValueOf(size_t entry); // answers what is free now

    std::vector<uint8_t> m_bytes;
    Exiv2::ByteOrder m_order;
};

} // namespace KXImageIO
