/*
 * Writes the tags of one TIFF directory, with the EXIF, GPS and interoperability directories below
 * it, into a small classic TIFF held in memory. copyPage writes the header, copyDirectory collects
 * entries and copyEntry carries over one, calling copyDirectory again for nested directories.
 * Longer values and nested directories go straight into the copy while the entries wait in a
 * separate list, so a directory lands after whatever it points to. The source's byte order is
 * kept, so values need no swapping.
 */
#include "TIFFTags.h"

#include "IOStream.h"

#include <algorithm>
#include <span>

namespace KXImageIO {

namespace {

using Bytes = std::span<const uint8_t>;

constexpr uint16_t interoperability = 40965;
constexpr uint16_t makerNote = 37500;
constexpr uint16_t directories[] = {TIFFTAG_EXIFIFD, TIFFTAG_GPSIFD, interoperability};
// Offsets of strips and tiles mean nothing in a copy without pixels.
constexpr uint16_t leftOut[] = {TIFFTAG_STRIPOFFSETS, TIFFTAG_STRIPBYTECOUNTS, TIFFTAG_TILEOFFSETS,
    TIFFTAG_TILEBYTECOUNTS, TIFFTAG_SUBIFD, TIFFTAG_JPEGTABLES, TIFFTAG_ICCPROFILE, TIFFTAG_IMAGESOURCEDATA,
    makerNote};

// Bytes of one value, by its type.
constexpr uint64_t valueSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};

class TagCopy {
public:
    TagCopy(IOStream &stream, bool bigEndian, bool bigFile)
        : m_stream(stream)
        , m_bigEndian(bigEndian)
        , m_offsetSize(bigFile ? 8 : 4)
        , m_countSize(bigFile ? 8 : 2)
    {
    }

    std::vector<uint8_t> copyPage(uint64_t page)
    {
        m_copy = {uint8_t(m_bigEndian ? 'M' : 'I'), uint8_t(m_bigEndian ? 'M' : 'I')};
        append(m_copy, 42, 2);
        // Holds the place of the first directory's offset, known only once copyDirectory returns.
        append(m_copy, 0, 4);
        std::vector<uint8_t> first;
        append(first, copyDirectory(page, 0), 4);
        std::ranges::copy(first, m_copy.begin() + 4);
        // Moving empties m_copy, so an object serves for one page.
        return std::move(m_copy);
    }

private:
    // Answers where the copy starts. What it points to comes before it.
    uint64_t copyDirectory(uint64_t directory, int depth)
    {
        constexpr uint64_t mostEntries = 4096;
        constexpr size_t copiedEntrySize = 12;
        // 12 bytes in an old file, 20 in a big one.
        const size_t entrySize = 4 + 2 * m_offsetSize;
        // A directory outside the file reads as no bytes, hence as 0 entries.
        const uint64_t count = std::min(number(bytesAt(directory, m_countSize)), mostEntries);
        const std::vector<uint8_t> entries = bytesAt(directory + m_countSize, count * entrySize);
        std::vector<uint8_t> copied;
        for (size_t i = 0; i < entries.size(); i += entrySize)
            copyEntry(Bytes(entries).subspan(i, entrySize), depth, copied);

        // Taken only now, since copyEntry may have been growing m_copy.
        const size_t start = m_copy.size();
        append(m_copy, copied.size() / copiedEntrySize, 2);
        m_copy.insert(m_copy.end(), copied.begin(), copied.end());
        // Zero ends the chain of directories.
        append(m_copy, 0, 4);
        return start;
    }

    void copyEntry(Bytes entry, int depth, std::vector<uint8_t> &copied)
    {
        // Keeps directories that point back at each other from recursing forever.
        constexpr int deepest = 2;
        constexpr uint64_t mostValues = 16 << 20;
        const uint64_t tag = number(entry.first(2));
        uint64_t type = number(entry.subspan(2, 2));
        uint64_t count = number(entry.subspan(4, m_offsetSize));
        const Bytes value = entry.last(m_offsetSize);

        std::vector<uint8_t> bytes;
        if (std::ranges::count(directories, tag)) {
            if (depth == deepest)
                return;
            // The offset within the copy replaces the one in the file, always as a 4-byte LONG.
            append(bytes, copyDirectory(number(value), depth + 1), 4);
            type = TIFF_LONG;
            count = 1;
        } else {
            // Types beyond the table, such as LONG8 of big files, are dropped. Bounding the count
            // keeps the product below from overflowing.
            if (type >= std::size(valueSizes) || count > mostValues || std::ranges::count(leftOut, tag))
                return;
            const uint64_t size = count * valueSizes[type];
            bytes = size > m_offsetSize ? bytesAt(number(value), size)
                                        : std::vector(value.begin(), value.begin() + ptrdiff_t(size));
            // bytesAt came back empty, so the entry is dropped instead of pointing at nothing.
            if (bytes.size() < size)
                return;
        }
        append(copied, tag, 2);
        append(copied, type, 2);
        append(copied, count, 4);
        // The limit is that of the copy: 6 bytes that lay inside a big file's entry move out here.
        if (bytes.size() > 4) {
            append(copied, m_copy.size(), 4);
            m_copy.insert(m_copy.end(), bytes.begin(), bytes.end());
        } else {
            bytes.resize(4);
            copied.insert(copied.end(), bytes.begin(), bytes.end());
        }
    }

    // Empty when the file doesn't hold them.
    std::vector<uint8_t> bytesAt(uint64_t position, uint64_t count)
    {
        const auto size = uint64_t(m_stream.size());
        // Subtracting after the first test can't wrap, as position + count could.
        if (position > size || count > size - position)
            return {};
        std::vector<uint8_t> bytes(count);
        m_stream.seek(int64_t(position));
        m_stream.readExactly(bytes.data(), bytes.size());
        return bytes;
    }

    uint64_t number(Bytes bytes) const
    {
        uint64_t value = 0;
        // 2A 00 reads as 42 in little-endian order, 00 2A in big-endian.
        for (size_t i = 0; i < bytes.size(); ++i)
            value = value << 8 | bytes[m_bigEndian ? i : bytes.size() - 1 - i];
        return value;
    }

    void append(std::vector<uint8_t> &to, uint64_t value, int size) const
    {
        for (int i = 0; i < size; ++i)
            to.push_back(uint8_t(value >> 8 * (m_bigEndian ? size - 1 - i : i)));
    }

    IOStream &m_stream;
    const bool m_bigEndian;
    const size_t m_offsetSize;
    const size_t m_countSize;
    std::vector<uint8_t> m_copy;
};

} // namespace

std::vector<uint8_t> copyTIFFTags(TIFF *tiff, IOStream &stream)
{
    return TagCopy(stream, TIFFIsBigEndian(tiff), TIFFIsBigTIFF(tiff)).copyPage(TIFFCurrentDirOffset(tiff));
}

} // namespace KXImageIO
