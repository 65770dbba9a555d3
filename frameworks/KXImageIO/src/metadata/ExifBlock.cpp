#include "ExifBlock.h"

#include <algorithm>
#include <array>
#include <functional>
#include <stdexcept>
#include <utility>

namespace KXImageIO {

namespace {

constexpr size_t headerSize = 8;
constexpr size_t placeOfFirstDirectory = 4;
constexpr size_t entrySize = 12;
constexpr std::array<uint8_t, 2> endOfJPEG{0xFF, 0xD9};

enum ExifBlockTag : uint16_t {
    StripOffsets = 273,
    StripByteCounts = 279,
    JPEGOffset = 513,
    JPEGLength = 514,
    ExifDirectory = 34665,
    GPSDirectory = 34853,
    InteroperabilityDirectory = 40965,
};

} // namespace

ExifBlock::ExifBlock(std::vector<uint8_t> block)
    : m_bytes(std::move(block))
    , m_order(!m_bytes.empty() && m_bytes.front() == 'M' ? Exiv2::bigEndian : Exiv2::littleEndian)
{
    constexpr size_t mark = 42;
    if (number(2, 2) != mark || !directory("Image"))
        throw std::runtime_error("Not an Exif block");
}

void ExifBlock::set(const Exiv2::ExifData &tags)
{
    for (const Exiv2::Exifdatum &tag : tags)
        set(tag);
}

void ExifBlock::set(const Exiv2::Exifdatum &tag)
{
    constexpr size_t roomInEntry = 4;
    std::vector<uint8_t> value(size_t(tag.size()));
    tag.copy(value.data(), m_order);
    size_t entry = find(directory(tag.groupName()), tag.tag());
    if (!entry)
        entry = add(tag.groupName(), tag.tag());

    const Range free = wipeValueOf(entry);
    setNumber(entry + 2, 2, size_t(tag.typeId()));
    setNumber(entry + 4, 4, size_t(tag.count()));
    if (value.size() <= roomInEntry) {
        value.resize(roomInEntry);
        std::ranges::copy(value, m_bytes.begin() + ptrdiff_t(entry + 8));
    } else if (value.size() <= free.size) {
        std::ranges::copy(value, m_bytes.begin() + ptrdiff_t(free.start));
    } else {
        setNumber(entry + 8, 4, append(value));
    }
}

void ExifBlock::remove(const Exiv2::ExifKey &key)
{
    const size_t directory = this->directory(key.groupName());
    const size_t entry = find(directory, key.tag());
    if (!entry)
        return;
    wipeValueOf(entry);
    const auto rest = m_bytes.begin() + ptrdiff_t(entry + entrySize);
    const auto end = m_bytes.begin() + ptrdiff_t(endOfDirectory(directory));
    std::fill_n(std::copy(rest, end, rest - entrySize), entrySize, 0);
    setNumber(directory, 2, number(directory, 2) - 1);
}

void ExifBlock::removePreviews()
{
    const size_t next = endOfEntries(directory("Image"));
    if (const size_t thumbnail = wholeDirectory(number(next, 4))) {
        setNumber(next, 4, 0);
        removeThumbnail(thumbnail);
    }
    const auto lastEnd = std::ranges::find_end(m_bytes, endOfJPEG);
    if (lastEnd.empty())
        return;
    const auto last = size_t(lastEnd.begin() - m_bytes.begin());
    for (size_t i = headerSize; i < last; ++i) {
        const size_t end = findEndOfJPEG(i, last);
        if (end)
            wipe({i, end - i});
        if (end > last)
            return;
    }
}

void ExifBlock::removeThumbnail(size_t directory)
{
    std::vector<Range> ranges{{directory, endOfEntries(directory) + 4 - directory}};
    for (const auto &[offset, length] :
        {std::pair(JPEGOffset, JPEGLength), {StripOffsets, StripByteCounts}}) {
        const size_t place = find(directory, offset);
        const size_t size = find(directory, length);
        constexpr size_t shortNumber = 3; // a type
        if (place && size && number(place + 4, 4) == 1)
            ranges.push_back(
                {number(place + 8, 4), number(size + 8, number(size + 2, 2) == shortNumber ? 2 : 4)});
    }
    for (size_t entry = directory + 2; entry < endOfEntries(directory); entry += entrySize)
        ranges.push_back(valueOf(entry));
    // What stands at the end goes altogether.
    std::ranges::sort(ranges, std::greater(), &Range::start);
    for (const Range &range : ranges) {
        if (!isUsed(range))
            wipe(range);
    }
}

// Of a whole one that has its second byte there: some cameras spoil the first. Notes may be full of such
// bytes, so little is read for each.
size_t ExifBlock::findEndOfJPEG(size_t start, size_t lastEnd) const
{
    constexpr int mostSegments = 100;
    enum : uint8_t { Mark = 0xFF, Start = 0xD8, Scan = 0xDA };
    const auto at = [this](size_t place) { return place < m_bytes.size() ? m_bytes[place] : uint8_t(0); };
    if (at(start) != Start || at(start + 1) != Mark)
        return 0;
    size_t segment = start + 1;
    for (int i = 0; i < mostSegments && at(segment) == Mark && at(segment + 1) != Scan; ++i)
        segment += 2 + std::max(size_t(at(segment + 2)) << 8 | at(segment + 3), size_t(2));
    if (at(segment) != Mark || at(segment + 1) != Scan || segment > lastEnd)
        return 0;
    const auto found =
        std::search(m_bytes.begin() + ptrdiff_t(segment), m_bytes.end(), endOfJPEG.begin(), endOfJPEG.end());
    return size_t(found - m_bytes.begin()) + endOfJPEG.size();
}

size_t ExifBlock::number(size_t place, int size) const
{
    size_t value = 0;
    for (int i = 0; i < size && place + size_t(size) <= m_bytes.size(); ++i)
        value = value << 8 | m_bytes[place + size_t(m_order == Exiv2::bigEndian ? i : size - 1 - i)];
    return value;
}

void ExifBlock::setNumber(size_t place, int size, size_t value)
{
    for (int i = 0; i < size && place + size_t(size) <= m_bytes.size(); ++i)
        m_bytes[place + size_t(m_order == Exiv2::bigEndian ? size - 1 - i : i)] = uint8_t(value >> 8 * i);
}

// At an even place, as the format has it.
size_t ExifBlock::append(const std::vector<uint8_t> &bytes)
{
    const size_t place = m_bytes.size() + m_bytes.size() % 2;
    m_bytes.resize(place);
    m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
    return place;
}

void ExifBlock::wipe(Range range)
{
    if (range.size == 0 || range.start < headerSize || range.start >= m_bytes.size())
        return;
    if (range.end() >= m_bytes.size())
        m_bytes.resize(range.start);
    else
        std::fill_n(m_bytes.begin() + ptrdiff_t(range.start), range.size, 0);
}

size_t ExifBlock::wholeDirectory(size_t place) const
{
    constexpr size_t mostEntries = 4096;
    const size_t count = number(place, 2);
    const bool isWhole = place >= headerSize && count > 0 && endOfEntries(place) <= m_bytes.size();
    return isWhole && count <= mostEntries ? place : 0;
}

size_t ExifBlock::endOfDirectory(size_t directory) const
{
    const bool hasNext = directory == this->directory("Image");
    return std::min(endOfEntries(directory) + (hasNext ? 4 : 0), m_bytes.size());
}

size_t ExifBlock::directory(const std::string &group) const
{
    const size_t image = wholeDirectory(number(placeOfFirstDirectory, 4));
    if (group == "Image" || !image)
        return image;
    const size_t entry = find(image, group == "Photo" ? ExifDirectory : GPSDirectory);
    return entry ? wholeDirectory(number(entry + 8, 4)) : 0;
}

std::vector<size_t> ExifBlock::directories() const
{
    const size_t image = directory("Image");
    const size_t exif = directory("Photo");
    const size_t interoperability = find(exif, InteroperabilityDirectory);
    std::vector<size_t> places{image, exif, directory("GPSInfo"),
        wholeDirectory(number(endOfEntries(image), 4)),
        interoperability ? wholeDirectory(number(interoperability + 8, 4)) : 0};
    std::erase(places, 0);
    return places;
}

void ExifBlock::setDirectory(const std::string &group, size_t place)
{
    if (group == "Image")
        return setNumber(placeOfFirstDirectory, 4, place);
    const uint16_t tag = group == "Photo" ? ExifDirectory : GPSDirectory;
    size_t entry = find(directory("Image"), tag);
    if (!entry)
        entry = add("Image", tag);
    setNumber(entry + 2, 2, Exiv2::unsignedLong);
    setNumber(entry + 4, 4, 1);
    setNumber(entry + 8, 4, place);
}

size_t ExifBlock::find(size_t directory, size_t tag) const
{
    for (size_t entry = directory + 2; directory && entry < endOfEntries(directory); entry += entrySize) {
        if (number(entry, 2) == tag)
            return entry;
    }
    return 0;
}

// The directory needs more room, which it finds at the end.
size_t ExifBlock::add(const std::string &group, size_t tag)
{
    const size_t old = directory(group);
    const size_t size = old ? endOfEntries(old) - old : 2;
    std::vector<uint8_t> bytes(size);
    if (old)
        bytes.assign(m_bytes.begin() + ptrdiff_t(old), m_bytes.begin() + ptrdiff_t(endOfDirectory(old)));
    bytes.resize(size + 4); // for the place of the next one
    size_t place = 2;
    while (place < size && number(old + place, 2) < tag) // they are sorted
        place += entrySize;
    if (old)
        wipe({old, endOfDirectory(old) - old});
    bytes.insert(bytes.begin() + ptrdiff_t(place), entrySize, 0);
    const size_t directory = append(bytes);
    setNumber(directory, 2, (bytes.size() - 6) / entrySize);
    setNumber(directory + place, 2, tag);
    setDirectory(group, directory);
    return find(this->directory(group), tag);
}

ExifBlock::Range ExifBlock::valueOf(size_t entry) const
{
    constexpr std::array<uint8_t, 14> sizes{0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    constexpr size_t roomInEntry = 4;
    const size_t type = number(entry + 2, 2);
    const Range value{
        number(entry + 8, 4), number(entry + 4, 4) * (type < sizes.size() ? sizes[type] : size_t(0))};
    const bool isElsewhere = value.size > roomInEntry && value.start >= headerSize;
    return isElsewhere && value.end() <= m_bytes.size() ? value : Range();
}

bool ExifBlock::isUsed(Range range, size_t exceptEntry) const
{
    const auto overlaps = [&](Range other) { return other.start < range.end() && range.start < other.end(); };
    return std::ranges::any_of(directories(), [&](size_t directory) {
        const size_t end = endOfEntries(directory);
        bool isFound = overlaps({directory, end - directory});
        for (size_t entry = directory + 2; entry < end && !isFound; entry += entrySize)
            isFound = entry != exceptEntry && overlaps(valueOf(entry));
        return isFound;
    });
}

ExifBlock::Range ExifBlock::wipeValueOf(size_t entry)
{
    const Range value = valueOf(entry);
    if (value.size == 0 || isUsed(value, entry))
        return {};
    wipe(value);
    return value.end() <= m_bytes.size() ? value : Range();
}

} // namespace KXImageIO
