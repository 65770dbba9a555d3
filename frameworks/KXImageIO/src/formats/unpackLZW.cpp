#include "unpackLZW.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace KXImageIO {

namespace {

constexpr int widestCode = 12;
constexpr size_t tableSize = 1 << widestCode;

// Codes stand with their lowest bit first.
class CodeReader {
public:
    explicit CodeReader(std::span<const uint8_t> bytes)
        : m_next(bytes.data())
        , m_end(bytes.data() + bytes.size())
    {
    }

    // At the end, a number that is no code.
    size_t take(int width)
    {
        if (m_count < width) {
            for (; m_count <= 56 && m_next != m_end; m_count += 8)
                m_bits |= uint64_t(*m_next++) << m_count;
            if (m_count < width)
                return tableSize;
        }
        const size_t code = m_bits & ((1u << width) - 1);
        m_bits >>= width;
        m_count -= width;
        return code;
    }

private:
    const uint8_t *m_next;
    const uint8_t *m_end;
    uint64_t m_bits = 0;
    int m_count = 0;
};

// Most strings are short, and one move of a fixed length is the fastest way to copy them.
constexpr size_t shortString = 16;

void copyString(const uint8_t *from, size_t length, uint8_t *to)
{
    if (length <= shortString)
        std::memmove(to, from, shortString);
    else
        std::memmove(to, from, length);
}

} // namespace

// Every string of the table has been written before, so the table only tells where.
std::vector<uint8_t> unpackLZW(
    std::span<const uint8_t> codes, int indexBits, size_t count, const std::stop_token &stop)
{
    struct String {
        const uint8_t *start = nullptr;
        size_t length = 0;
    };
    if (indexBits < 1 || indexBits >= widestCode)
        return {};
    const size_t clear = size_t(1) << indexBits;
    const size_t endOfCodes = clear + 1;
    // No byte of codes stands for more than the longest string.
    count = std::min(count, codes.size() * tableSize);
    std::vector<uint8_t> indices(count + tableSize + shortString);

    std::array<uint8_t, tableSize + shortString> singles;
    std::vector<String> table(tableSize + 1);
    for (size_t i = 0; i < singles.size(); ++i)
        singles[i] = uint8_t(i);
    for (size_t i = 0; i < clear; ++i)
        table[i] = {&singles[i], 1};

    CodeReader reader(codes);
    uint8_t *to = indices.data();
    size_t newest = endOfCodes; // its last byte is the first of the string that comes next
    int width = indexBits + 1;
    for (const uint8_t *end = to + count; to < end;) {
        const size_t code = reader.take(width);
        if (code == clear && !stop.stop_requested()) {
            newest = endOfCodes;
            width = indexBits + 1;
            continue;
        }
        if (code > std::min(newest, tableSize - 1) || code == endOfCodes || code == clear)
            break;
        const String string = table[code];
        copyString(string.start, string.length, to);
        if (code == newest)
            to[string.length - 1] = *to;
        if (newest < tableSize) {
            table[++newest] = {to, string.length + 1};
            width += newest >= size_t(1) << width && width < widestCode;
        }
        to += string.length;
    }
    indices.resize(std::min(count, size_t(to - indices.data())));
    return indices;
}

} // namespace KXImageIO
